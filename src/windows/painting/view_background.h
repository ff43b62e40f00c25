#pragma once

#include "painting/gui_brush.h"
#include "painting/pixels.h"
#include "windows/content_view.h"

#include <memory>
#include <variant>

class LPaintContext;
class LWindow;

// Paints what lies behind a window's controls. Gradients and pictures are drawn once for each size of the window.
class LViewBackground : public LContentPainter {
public:
    LViewBackground() = default;
    ~LViewBackground();
    LViewBackground(const LViewBackground&) = delete;
    LViewBackground& operator=(const LViewBackground&) = delete;

    void Attach(LWindow* window); // null: to none

    void SetColor(const LGuiColor& color) { SetFill(LGuiBrush(color)); }
    void SetBrush(const LGuiBrush& brush) { SetFill(brush); }
    void SetImage(const LGuiImage& image) { SetFill(image); } // stretched over the window
    void SetGradient(const LGuiColor& from, const LGuiColor& to, bool vertical)
    {
        SetFill(Gradient{from, to, vertical});
    }
    void SetWindowColor() { SetFill(WindowColor()); } // what windows have on this desktop

    void DrawRect(platform::Canvas& canvas, const platform::Rect& bounds) override;
    void OnFrameChanged() override { m_rendered.Release(); }

private:
    struct WindowColor {};
    struct Gradient {
        LGuiColor from;
        LGuiColor to;
        bool vertical;
    };
    using Fill = std::variant<std::monostate, LGuiBrush, LGuiImage, Gradient, WindowColor>;

    void SetFill(const Fill& fill);
    void Paint(LPaintContext& context);
    void Render(LPixelSize size);

    Fill m_fill;
    LGuiImage m_rendered;
    std::weak_ptr<LContentView> m_view;
};
