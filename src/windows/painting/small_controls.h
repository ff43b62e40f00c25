#pragma once

#include "painting/gui_color.h"
#include "painting/gui_font.h"
#include "painting/gui_image.h"
#include "windows/paint_control.h"

#include <functional>
#include <string>
#include <string_view>

// Paints its area light grey.
class LGrayFillControl : public LPaintControl {
public:
    void Paint(LPaintContext& context) override;
};

// A button that is a picture with a text on it.
class LImageTextButton : public LPaintControl {
public:
    std::function<void()> onClick; // may end the window
    int32_t tipControl = 0;        // the id of a control whose tip goes when the mouse leaves the button

    void SetText(std::string_view text);
    void SetTextColor(const LGuiColor& color);
    void SetFont(const LGuiFont& font);
    void SetImage(int32_t number);
    void UseAlternateImage(bool use); // meanwhile SetImage changes nothing that can be seen

    void Paint(LPaintContext& context) override;
    void OnMouseEnter() override;
    void OnMouseLeave() override;
    void OnLButtonDown(int32_t x, int32_t y) override;
    void OnLButtonUp(int32_t x, int32_t y) override;

private:
    LGuiImage m_image = LGuiIcon(319);
    LGuiImage m_alternate_image = LGuiIcon(326);
    bool m_uses_alternate_image = false;
    std::string m_text;
    LGuiColor m_text_color{255, 255, 255};
    LGuiFont m_font;
};
