#pragma once

#include "controls/item_bar.h"
#include "painting/gui_font.h"

#include <string>
#include <string_view>
#include <vector>

struct LInfoBarButton {
    std::string_view text; // empty: no button
    int32_t command = kNoCommand;
};

// A message across the main window, above the status bar, with up to three buttons and a cross that closes it. Each of
// them hides the bar, and its command is posted to the window.
class LInfoBar : private LItemBar {
public:
    void Create(LWindow& owner); // hidden

    void ShowMessage(std::string_view text, const LInfoBarButton& first, const LInfoBarButton& second = {},
        const LInfoBarButton& third = {}, int32_t close_command = kNoCommand);
    void Hide();
    bool IsShown() const { return m_shown; }

    // Places the bar, if it is shown, at the bottom of the rectangle, and answers the height that is left.
    int32_t Layout(int32_t x, int32_t y, int32_t width, int32_t height);

private:
    platform::AccessibleContent::Kind ContentKind() const override;
    void OnItemPressed(const Item& item) override;
    void Paint(LPaintContext& context) override;
    void OnSize() override { Arrange(); }
    void OnBackingScaleChanged(double scale) override;

    void Arrange();
    void PaintButton(LPaintContext& context, int index) const;
    void PaintCross(LPaintContext& context, int index) const;

    struct Button {
        std::string text;
        int32_t command;
    };

    std::string m_text;
    std::vector<Button> m_buttons;
    int32_t m_close_command = kNoCommand;
    LGuiFont m_font;
    bool m_shown = false;
};
