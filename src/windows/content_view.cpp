/*
 * The content view ties a window to the tree of views: it remembers the parent and the route for
 * commands, passes notices to observers, switches its controls on and off, and has an embedded
 * window laid out when its frame changes. The functions after it find windows from views, and only
 * a content view leads to one; for other views LGetOwnerWindow climbs to the nearest.
 */
#include "windows/content_view.h"

#include "platform/ui/application.h"
#include "windows/window.h"

#include <algorithm>

using platform::View;

LWindow* LContentView::parentWindow() const
{
    const auto view = m_parent.lock();
    return view ? view->attachedWindow() : nullptr;
}

void LContentView::setParentWindow(const LWindow* parent)
{
    m_parent.reset();
    if (parent && parent->ContentView())
        m_parent = parent->ContentView()->shared<LContentView>();
    // The route follows the parent, so a different one has to be set after this call.
    m_route = m_parent;
}

void LContentView::setRouteView(View* view)
{
    m_route.reset();
    if (view)
        m_route = view->shared<View>();
}

platform::Token LContentView::observe(std::function<void(LWindowNotice)> observer)
{
    // The list doesn't keep the observer alive; the returned token does. Whoever drops the token
    // stops observing.
    auto token = std::make_shared<std::function<void(LWindowNotice)>>(std::move(observer));
    m_observers.push_back(token);
    return token;
}

void LContentView::notify(LWindowNotice notice)
{
    std::erase_if(m_observers, [](const auto& observer) { return observer.expired(); });
    const auto observers = m_observers; // they may add others, and go
    for (const auto& observer : observers) {
        // An observer released by an earlier one during this notice is skipped; one added
        // meanwhile waits for the next notice.
        if (const auto call = observer.lock())
            (*call)(notice);
    }
}

void LContentView::setContentPainter(LContentPainter* painter)
{
    m_painter = painter;
    setNeedsDisplay();
}

bool LContentView::isEnabled() const
{
    // An embedded window is as enabled as the one around it.
    const View* host = superview();
    while (host && !dynamic_cast<const LContentView*>(host))
        host = host->superview();
    return m_enabled && (!host || host->isEnabled());
}

void LContentView::setEnabled(bool enabled)
{
    // Disabling twice must not run the loop again: it would list the controls that the first call
    // switched off, and they would stay off later. With A enabled and B disabled, the first call
    // lists only B, so enabling brings back A and leaves B off.
    if (enabled == m_enabled)
        return;
    m_enabled = enabled;
    const auto was_disabled = [this](const std::shared_ptr<View>& view) {
        return std::any_of(m_disabled_before.begin(), m_disabled_before.end(),
            [&view](const std::weak_ptr<View>& before) { return before.lock() == view; });
    };
    if (!enabled)
        m_disabled_before.clear();
    // m_enabled has changed already, so an embedded content view reports itself disabled here. It
    // is listed and left as it is, and follows this view through isEnabled.
    for (const std::shared_ptr<View>& view : subviews()) {
        if (!enabled && !view->isEnabled())
            m_disabled_before.push_back(view);
        else if (!was_disabled(view))
            view->setEnabled(enabled);
    }
    setNeedsDisplay();
}

void LContentView::draw(platform::Canvas& canvas, const platform::Rect& dirty)
{
    // A painter replaces the usual drawing and gets the whole bounds, not just the dirty part.
    if (m_painter)
        m_painter->DrawRect(canvas, bounds());
    else
        LViewBase::draw(canvas, dirty);
}

void LContentView::frameDidChange()
{
    if (m_painter)
        m_painter->OnFrameChanged();
    // Laying the window out may move this view again.
    if (m_in_relayout || !m_window || m_window->IsTopLevel())
        return;
    // The flag stops the recursion when Relayout changes this frame again.
    m_in_relayout = true;
    m_window->Relayout();
    m_in_relayout = false;
}

View* LFindViewById(const View* parent, int32_t id)
{
    if (!parent)
        return nullptr;
    for (const std::shared_ptr<View>& view : parent->subviews()) {
        if (view->tag() == id)
            return view.get();
        // Only control groups are searched inside, so an id within an embedded window is not found
        // from outside. The first match in depth-first order wins.
        if (dynamic_cast<const LControlGroup*>(view.get()))
            if (View* const inner = LFindViewById(view.get(), id))
                return inner;
    }
    return nullptr;
}

LWindow* LGetWindowOfView(const View* view)
{
    const auto* const content = dynamic_cast<const LContentView*>(view);
    return content ? content->attachedWindow() : nullptr;
}

LWindow* LGetOwnerWindow(const View* view)
{
    // Stops at the nearest content view even when no window is attached to it; the result is null
    // then.
    while (view && !dynamic_cast<const LContentView*>(view))
        view = view->superview();
    return LGetWindowOfView(view);
}

View* LGetModalWindowContentView()
{
    const platform::Window* const modal = platform::Application::shared().modalWindow();
    return modal ? modal->contentView() : nullptr;
}

bool LIsModalWindowContentView(const View* view)
{
    // Without a modal window both sides can be null, so a null view gives true.
    return view == LGetModalWindowContentView();
}

void LRedrawWindowOfView(const View* view)
{
    if (LWindow* const window = LGetWindowOfView(view))
        window->Redraw();
}

bool LIsViewWindowVisible(const View* view)
{
    const LWindow* const window = LGetWindowOfView(view);
    return window && window->IsVisible();
}
