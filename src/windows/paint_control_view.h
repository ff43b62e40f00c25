#pragma once

#include "painting/gui_image.h"
#include "windows/paint_control.h"
#include "windows/view_base.h"

// The view of a control that the library paints itself: keeps the control's size in pixels, and hands it painting,
// keys and visibility.
class LPaintControlView : public LViewBase {
public:
    LPaintControlView(const platform::Rect& frame, int64_t id);
    ~LPaintControlView() override;

    LPaintControl* paintControl() const { return m_control; }
    void setPaintControl(LPaintControl* control) { m_control = control; }
    void updatePaintControlSize();

    // Only what lies inside is painted; in pixels of the view. Without corners it is the whole view.
    const std::vector<LPixelPoint>& clipPolygon() const { return m_clip_polygon; }
    void setClipPolygon(std::vector<LPixelPoint> corners);

    // Such a control gets no mouse handler.
    bool ignoresMouseEvents() const { return m_ignores_mouse; }
    void setIgnoresMouseEvents(bool ignores) { m_ignores_mouse = ignores; }

    bool isEnabled() const override { return m_enabled; }
    void setEnabled(bool enabled) override { m_enabled = enabled; }

    // Shown in place of what the control paints; an empty image ends that.
    void updateLayerWithImage(const LGuiImage& image, uint8_t alpha);

    void draw(platform::Canvas& canvas, const platform::Rect& dirty) override;
    void frameDidChange() override { updatePaintControlSize(); }
    void didEndLiveResize() override { updatePaintControlSize(); }
    void didHide() override;
    void didUnhide() override;

    bool acceptsFirstResponder() const override;
    bool takesFocusOnClick() const override { return !m_control || m_control->TakesFocusOnClick(); }
    bool canBecomeKeyView() const override { return m_control && m_control->TakesFocus(); }
    bool becomeFirstResponder() override;
    bool resignFirstResponder() override;
    platform::AccessibleContent accessibleContent() const override;
    void pressAccessibleItem(int index) override;

protected:
    bool takesKeys() const override { return m_control; }
    bool sendKey(KeyStroke stroke, LKey key) override;
    bool sendCharacter(char character) override;
    bool typesWhileHeld() const override { return false; }

private:
    LPaintControl* m_control = nullptr;
    std::vector<LPixelPoint> m_clip_polygon;
    LGuiImage m_layer_image;
    double m_layer_alpha = 1;
    bool m_enabled = true;
    bool m_ignores_mouse = false;
};

// The control painted in a view, or in what a scroll view shows; else null.
LPaintControl* LPaintControlFromView(const platform::View* view);

// Lets go of all painted controls below the view.
void LDetachPaintControls(platform::View& view);
