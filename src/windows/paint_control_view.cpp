/*
 * Joins a view of the window to a control that paints itself: drawing, keys, focus and visibility
 * go from the view to the control, and the control's size in pixels is derived from the view or
 * from the scroll view that shows it. The view holds a plain pointer to its control and detaches
 * the control when the view ends. The two free functions work on the view tree, one finding the
 * control behind a view, the other detaching the controls below one.
 */
#include "windows/paint_control_view.h"

#include "platform/graphics/canvas.h"
#include "platform/graphics/desktop.h"
#include "windows/content_view.h"
#include "windows/scroll_view.h"
#include "windows/window.h"

LPaintControlView::LPaintControlView(const platform::Rect& frame, int64_t id) : LViewBase(frame)
{
    setTag(id);
}

LPaintControlView::~LPaintControlView()
{
    if (m_control)
        m_control->Detach();
}

void LPaintControlView::updatePaintControlSize()
{
    const LWindow* const window = LGetOwnerWindow(this);
    if (!window || !m_control)
        return;
    // What a scroll view shows is painted as large as it can be seen.
    platform::Size size = frame().size();
    for (const platform::View* above = superview(); above; above = above->superview()) {
        // The search ends at the nearest scroll view. A view that lies deeper inside the scrolled
        // document keeps the size of its own frame.
        if (const auto* scroll_view = dynamic_cast<const platform::ScrollView*>(above)) {
            if (scroll_view->documentView() == this)
                size = scroll_view->frame().size();
            break;
        }
    }
    const double scale = window->GetScaleFactor();
    // At scale 2, a size of 100.5 by 20 points gives the control 201 by 40 pixels.
    m_control->SetSize({LRoundPixels(size.width * scale), LRoundPixels(size.height * scale)}, scale);
}

void LPaintControlView::setClipPolygon(std::vector<LPixelPoint> corners)
{
    m_clip_polygon = std::move(corners);
    setNeedsDisplay();
}

void LPaintControlView::updateLayerWithImage(const LGuiImage& image, uint8_t alpha)
{
    m_layer_image = image;
    m_layer_alpha = alpha / 255.0;
    // While the view is not opaque, draw() also leaves out the fill with the window's colour.
    setOpaque(false);
    setNeedsDisplay();
}

void LPaintControlView::draw(platform::Canvas& canvas, const platform::Rect& dirty)
{
    // The layer image is tested first, so it is shown even without a control or before the window
    // is initialised.
    if (!m_layer_image.IsEmpty()) {
        canvas.setAlpha(m_layer_alpha);
        canvas.draw(m_layer_image.GetImage(), bounds());
        return;
    }
    const LWindow* const window = LGetOwnerWindow(this);
    if (!window || !window->IsAlive() || !window->IsInitialised())
        return;
    if (isOpaque()) {
        canvas.setFillColor(platform::desktopColors().window);
        canvas.fill(bounds());
    }
    if (!m_control)
        return;
    // The scroll view's frame and the window's scale can change while this view's own frame stays
    // the same, so the size is worked out again before painting.
    updatePaintControlSize();
    m_control->DrawRect(canvas, dirty);
}

void LPaintControlView::didHide()
{
    if (m_control)
        m_control->OnShowChanged(false);
}

void LPaintControlView::didUnhide()
{
    if (m_control)
        m_control->OnShowChanged(true);
}

bool LPaintControlView::acceptsFirstResponder() const
{
    return canBecomeKeyView() || LViewBase::acceptsFirstResponder();
}

bool LPaintControlView::becomeFirstResponder()
{
    if (m_control)
        m_control->OnFocusChanged(true);
    return true;
}

bool LPaintControlView::resignFirstResponder()
{
    if (m_control)
        m_control->OnFocusChanged(false);
    return true;
}

platform::AccessibleContent LPaintControlView::accessibleContent() const
{
    return m_control ? m_control->DescribeContent() : platform::AccessibleContent();
}

void LPaintControlView::pressAccessibleItem(int index)
{
    if (m_control && m_enabled)
        m_control->PressDescribedItem(index);
}

bool LPaintControlView::sendKey(KeyStroke stroke, LKey key)
{
    // Needs a control: m_control is used unchecked here and in sendCharacter(), and takesKeys()
    // answers false without one.
    switch (stroke) {
    case KeyStroke::Down:
        return m_control->OnKeyDown(key);
    case KeyStroke::Repeat:
        return m_control->OnKeyRepeat(key);
    case KeyStroke::Up:
        return m_control->OnKeyUp(key);
    }
    return false;
}

bool LPaintControlView::sendCharacter(char character)
{
    return m_control->OnChar(character);
}

LPaintControl* LPaintControlFromView(const platform::View* view)
{
    // A null view, or a scroll view without a document, passes through the casts as null and gives
    // null.
    if (const auto* scroll_view = dynamic_cast<const LNativeScrollView*>(view))
        view = scroll_view->documentView();
    const auto* const host = dynamic_cast<const LPaintControlView*>(view);
    return host ? host->paintControl() : nullptr;
}

void LDetachPaintControls(platform::View& view)
{
    // A control that goes may take views with it.
    const std::vector<std::shared_ptr<platform::View>> subviews = view.subviews();
    // The copied list shares ownership, so a view removed during the loop stays valid until the
    // loop ends. Views further down are handled first; a control in the given view itself stays
    // attached.
    for (const std::shared_ptr<platform::View>& subview : subviews) {
        LDetachPaintControls(*subview);
        if (const auto* host = dynamic_cast<LPaintControlView*>(subview.get()); host && host->paintControl())
            host->paintControl()->Detach();
    }
}
