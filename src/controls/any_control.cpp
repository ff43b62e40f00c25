#include "controls/window_controls.h"

#include "platform/ui/application.h"
#include "platform/ui/field_editor.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/scroll_view.h"

using platform::Point;
using platform::Rect;
using platform::View;
using platform::Window;

View* LWindowControls::GetItem(int32_t id) const
{
    return LFindViewById(ContentView(), id);
}

View* LWindowControls::GetControlView(int32_t id) const
{
    View* const view = GetItem(id);
    const auto* const scroll_view = dynamic_cast<LCustomCocoaScrollView*>(view);
    return scroll_view ? scroll_view->documentView() : view;
}

void LWindowControls::SetViewFrame(View* view, int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (!view)
        return;
    const double scale = GetScaleFactor();
    view->setFrame({x / scale, y / scale, width / scale, height / scale});
}

void LWindowControls::SetItemRect(int32_t id, int x, int y, int width, int height)
{
    View* const view = GetItem(id);
    const auto* const scroll_view = dynamic_cast<LCustomCocoaScrollView*>(view);
    if (scroll_view && scroll_view->ownerScrollView())
        scroll_view->ownerScrollView()->SetRect(x, y, width, height);
    else
        SetViewFrame(view, x, y, width, height);
}

void LWindowControls::SetItemPosition(int32_t id, int32_t x, int32_t y)
{
    const double scale = GetScaleFactor();
    if (View* const view = GetItem(id))
        view->setFrameOrigin({x / scale, y / scale});
}

void LWindowControls::MoveItemBy(int32_t id, int32_t dx, int32_t dy)
{
    const View* const view = GetItem(id);
    if (!view || view->superview() != ContentView())
        return; // a part of another control moves with it
    const LRectangle rect = GetItemRect(id);
    SetItemPosition(id, rect.left + dx, rect.top + dy);
}

void LWindowControls::SetItemWidth(int32_t id, int32_t width)
{
    if (View* const view = GetItem(id))
        view->setFrameSize({width / GetScaleFactor(), view->frame().height});
}

void LWindowControls::SetItemHeight(int32_t id, int32_t height)
{
    if (View* const view = GetItem(id))
        view->setFrameSize({view->frame().width, height / GetScaleFactor()});
}

LRectangle LWindowControls::GetItemRect(int32_t id) const
{
    const View* const view = GetItem(id);
    return view ? PointsRectToPixels(view->toWindow(view->bounds())) : LRectangle();
}

LRectangle LWindowControls::GetItemClientRect(int32_t id) const
{
    const View* const view = GetItem(id);
    return view ? PointsRectToPixels(view->bounds()) : LRectangle();
}

void LWindowControls::ShowItem(int32_t id, bool show)
{
    LSetViewVisible(GetItem(id), show);
}

void LWindowControls::ShowItemRange(int32_t first, int32_t last, bool show)
{
    for (int64_t id = first; id <= last; ++id)
        ShowItem(int32_t(id), show);
}

bool LWindowControls::IsViewVisible(const View* view) const
{
    return view && view->superview() && !view->isHiddenOrHasHiddenAncestor();
}

void LWindowControls::SetFocusView(View* view)
{
    if (Window* const window = ContentView() ? ContentView()->window() : nullptr)
        window->makeFirstResponder(view);
}

bool LWindowControls::IsViewFocused(const View* view) const
{
    const Window* const window = view ? view->window() : nullptr;
    return window && window->firstResponder() == view;
}

void LSetViewVisible(View* view, bool show)
{
    if (view)
        view->setHidden(!show);
}

void LSetViewEnabled(View* view, bool enable)
{
    if (!view)
        return;
    view->setEnabled(enable);
    view->setNeedsDisplay();
}

bool LIsViewEnabled(const View* view)
{
    return !view || view->isEnabled();
}

void LFocusView(View* view)
{
    Window* const window = view ? view->window() : nullptr;
    if (!window)
        return;
    window->makeKey();
    window->makeFirstResponder(view);
}

View* LGetKeyWindowFocusView()
{
    const Window* const window = platform::Application::shared().keyWindow();
    return window ? dynamic_cast<View*>(window->firstResponder()) : nullptr;
}
