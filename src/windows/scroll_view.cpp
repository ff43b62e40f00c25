/*
 * Connects an LScrollView, which the program works with in pixels, to a native scroll view that
 * works in points. AttachToControl or Adopt makes the connection, and SetRect and SetContentSize
 * then keep the document at least as large as the visible part. The owner holds the native view
 * and the document weakly, while the native view holds a plain pointer back, which has to be
 * cleared before the owner goes. Scrolling comes in through didScroll, which tells the owner first
 * and then the window of the document.
 */
#include "windows/scroll_view.h"

#include "windows/content_view.h"
#include "windows/paint_control_view.h"
#include "windows/window.h"

#include <algorithm>

using platform::Rect;
using platform::Size;
using platform::View;

// The native view may outlive this object and would call a dead owner from didScroll. Unlike
// Detach, this leaves the view in its window.
LScrollView::~LScrollView()
{
    if (LNativeScrollView* const native = NativeScrollView())
        native->setOwnerScrollView(nullptr);
}

void LScrollView::AttachToControl(LWindow* window, int32_t id)
{
    if (NativeScrollView() || !window || !window->ContentView())
        return;
    if (auto* const present = dynamic_cast<LNativeScrollView*>(window->GetItem(id))) {
        // If Adopt turns the view down, this object stays unattached; no second scroll view is
        // made under the same id.
        Adopt(window, present, present->documentView());
        return;
    }
    const auto made = std::make_shared<LNativeScrollView>(window->ContentView()->bounds(), id);
    window->ContentView()->addSubview(made);
    m_window = window;
    // Just a weak reference: the content view keeps the scroll view, and NativeScrollView gives
    // null once it is gone.
    m_scroll_view = made;
    made->setOwnerScrollView(this);
    // With the id of a control, the document is left to a later SetDocumentView.
    if (id < 1)
        SetDocumentView(0);
}

void LScrollView::SetDocumentView(int32_t id)
{
    LNativeScrollView* const native = NativeScrollView();
    if (!native)
        return;
    std::shared_ptr<LViewBase> document;
    if (id < 1)
        document = std::make_shared<LPaintControlView>(Rect{0, 0, 500, 30}, id);
    else if (View* const control = m_window->GetItem(id))
        document = control->shared<LViewBase>();
    // There is no fitting control with that id, and the former document stays.
    if (!document)
        return;
    m_document = document;
    native->setDocumentView(document);
}

void LScrollView::Adopt(LWindow* window, LNativeScrollView* scroll_view, View* document)
{
    // The cast turns down a null document as well as one of a foreign class.
    const bool fits = window && scroll_view && scroll_view->superview() == window->ContentView() &&
                      scroll_view->documentView() == document && dynamic_cast<LViewBase*>(document);
    if (NativeScrollView() || !fits)
        return;
    m_window = window;
    m_scroll_view = scroll_view->shared<LNativeScrollView>();
    m_document = document->shared<View>();
    scroll_view->setOwnerScrollView(this);
}

void LScrollView::Detach()
{
    if (LNativeScrollView* const native = NativeScrollView()) {
        native->setOwnerScrollView(nullptr);
        native->removeFromSuperview();
    }
    m_window = nullptr;
    m_scroll_view.reset();
    m_document.reset();
}

LRectangle LScrollView::GetRect() const
{
    const LNativeScrollView* const native = NativeScrollView();
    return native ? m_window->PointsRectToPixels(native->frame()) : LRectangle();
}

void LScrollView::SetRect(int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (!NativeScrollView())
        return;
    m_window->SetViewFrame(NativeScrollView(), x, y, width, height);
    if (View* const document = DocumentView()) {
        const double scale = m_window->GetScaleFactor();
        // Content of 300 x 900 in a rectangle of 400 x 600 at scale 2 gives a document of 200 x
        // 450 points.
        document->setFrameSize(
            {std::max(m_content_size.width, width) / scale, std::max(m_content_size.height, height) / scale});
    }
}

void LScrollView::SetContentSize(int32_t width, int32_t height)
{
    // Kept even when nothing is attached yet, because SetRect uses it later.
    m_content_size = {width, height};
    const LNativeScrollView* const native = NativeScrollView();
    View* const document = DocumentView();
    if (!native || !document)
        return;
    const double scale = m_window->GetScaleFactor();
    const Size content = {width / scale, height / scale};
    // A scroller that appears takes room from the other direction.
    Size visible = native->frame().size();
    // With a frame of 400 x 300, content of 390 x 500 and scrollers of 15, the vertical one leaves
    // a width of 385. Now 390 no longer fits, so the horizontal one leaves a height of 285. The
    // width has to be reduced first for this to be noticed.
    if (native->hasVerticalScroller() && content.height > visible.height)
        visible.width -= platform::ScrollView::scrollerWidth();
    if (native->hasHorizontalScroller() && content.width > visible.width)
        visible.height -= platform::ScrollView::scrollerWidth();
    document->setFrameSize({std::max(content.width, visible.width), std::max(content.height, visible.height)});
}

LPixelSize LScrollView::VisibleSize() const
{
    const LNativeScrollView* const native = NativeScrollView();
    if (!native)
        return {};
    const Size size = native->contentSize();
    const double scale = m_window->GetScaleFactor();
    return {int32_t(size.width * scale), int32_t(size.height * scale)};
}

bool LScrollView::IsVerticalScrollerShown() const
{
    return NativeScrollView() && NativeScrollView()->isVerticalScrollerShown();
}

bool LScrollView::IsHorizontalScrollerShown() const
{
    return NativeScrollView() && NativeScrollView()->isHorizontalScrollerShown();
}

void LScrollView::ScrollToY(int32_t y)
{
    // Keeps the horizontal position; y 90 at scale 1.5 becomes 60 points.
    if (LNativeScrollView* const native = NativeScrollView())
        native->scrollTo({native->documentVisibleRect().x, y / m_window->GetScaleFactor()});
}

LNativeScrollView::LNativeScrollView(const platform::Rect& frame, int64_t id, bool horizontal, bool vertical)
    : ScrollView(frame, horizontal, vertical)
{
    setTag(id);
}

bool LNativeScrollView::isEnabled() const
{
    return !documentView() || documentView()->isEnabled();
}

void LNativeScrollView::setEnabled(bool enabled)
{
    if (documentView()) {
        documentView()->setEnabled(enabled);
        documentView()->setNeedsDisplay();
    }
    enableScrollers(enabled);
}

void LNativeScrollView::didScroll()
{
    const bool horizontal = isHorizontalScrollerShown();
    const bool vertical = isVerticalScrollerShown();
    if (!m_owner || !(horizontal || vertical))
        return;
    m_owner->OnScroll();

    // Each call may end the window.
    const auto content = documentView() ? documentView()->shared<LContentView>() : nullptr;
    // Looks the window up anew before each call, through a content view that is kept alive here. A
    // pointer fetched once could be dangling after OnHScroll or OnVScroll.
    const auto window = [&content] { return LGetWindowOfView(content.get()); };
    if (horizontal && window())
        window()->OnHScroll();
    if (vertical && window())
        window()->OnVScroll();
    if (window())
        window()->HideBubbleTip();
}
