/*
 * Decides which responder of a window has the keyboard, and moves it from view to view in reading
 * order. makeFirstResponder asks the present one to resign, then the wanted one to take over, and
 * ends by giving the Qt focus to the widget that fits the result. The window holds its first
 * responder weakly: when that one is gone, the window itself stands in. The order of the key views
 * is worked out from the layout at each step, so none is stored that could grow stale.
 */
#include "platform/ui/window.h"

#include "platform/ui/scroll_view.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"

#include <algorithm>

namespace platform {

namespace {

// The view that has the focus for a responder: itself, or the field of an editor.
const View* viewOfResponder(const Responder* responder)
{
    const View* view = nullptr;
    while (responder && !(view = dynamic_cast<const View*>(responder)))
        responder = responder->nextResponder();
    return view;
}

// For the reading order. What is scrolled counts as squeezed into the part that is shown: none of it comes after what
// stands below.
Rect placeOf(const View& view)
{
    Rect place = view.toWindow(view.bounds());
    for (const View* above = view.superview(); above; above = above->superview()) {
        const auto* const scroll_view = dynamic_cast<const ScrollView*>(above);
        const View* const document = scroll_view ? scroll_view->documentView() : nullptr;
        if (!document || document->bounds().isEmpty())
            continue;
        // A document 1000 high in a part 200 high gives y = 0.2: a view 500 below the document's
        // top lands 100 below the top of the part. Subtracting the document's own place takes out
        // how far it is scrolled.
        const Rect shown = above->toWindow(above->bounds()), all = document->toWindow(document->bounds());
        const double x = std::min(shown.width / all.width, 1.0), y = std::min(shown.height / all.height, 1.0);
        place = {shown.x + (place.x - all.x) * x, shown.y + (place.y - all.y) * y, place.width * x, place.height * y};
    }
    return place;
}

} // namespace

Responder* Window::firstResponder() const
{
    const std::shared_ptr<Responder> responder = m_firstResponder.lock();
    return responder ? responder.get() : const_cast<Window*>(this);
}

bool Window::makeFirstResponder(Responder* responder)
{
    // Null and the window itself both leave this empty. The shared pointers keep the objects alive
    // during the calls below.
    const auto wanted = responder && responder != this ? responder->shared<Responder>() : nullptr;
    const auto target = wanted ? wanted->keyTarget() : nullptr;
    const auto present = m_firstResponder.lock();
    if (present == target)
        return true;
    if (present && !present->resignFirstResponder())
        return false;
    if (m_firstResponder.lock() != present)
        return false; // what is done at the end of editing has chosen another one
    // Cleared first, so that the window stays first responder when the wanted one declines.
    m_firstResponder.reset();
    const bool changes = wanted && wanted->acceptsFirstResponder() && wanted->becomeFirstResponder();
    if (changes)
        m_firstResponder = target;
    WindowPeer::focusFirstResponder(*this);
    return changes || !wanted;
}

void WindowPeer::focusFirstResponder(Window& window)
{
    const View* const view = viewOfResponder(window.firstResponder());
    (view ? widgetOf(*view) : widgetOf(window)).setFocus();
}

void Window::viewWillLeave(const View& view)
{
    // The view leaves in any case, so a refusal to resign only means that the pointer is dropped
    // without consent.
    const View* const focused = viewOfResponder(m_firstResponder.lock().get());
    if (focused && focused->isDescendantOf(view) && !makeFirstResponder(nullptr))
        m_firstResponder.reset();
}

// In reading order: row by row, and a row from the left to the right.
std::vector<View*> Window::keyViews() const
{
    std::vector<std::pair<Rect, View*>> found;
    const std::function<void(View&)> collect = [&](View& view) {
        if (view.isHidden())
            return;
        const bool is_placed = view.frame().bottom() > 0; // controls wait above the window for their layout
        if (view.canBecomeKeyView() && view.isEnabled() && is_placed)
            found.emplace_back(placeOf(view), &view);
        for (const std::shared_ptr<View>& subview : view.subviews())
            collect(*subview);
    };
    if (m_contentView)
        collect(*m_contentView);

    // Tops of 10, 14 and 40, the first view 20 high: the row ends at 20, so the first two are
    // sorted by x and the third begins the next row.
    std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first.y < b.first.y; });
    for (auto row = found.begin(); row != found.end();) {
        const double end_of_row = row->first.y + row->first.height / 2;
        const auto next = std::find_if(row, found.end(), [&](const auto& view) { return view.first.y > end_of_row; });
        std::stable_sort(row, next, [](const auto& a, const auto& b) { return a.first.x < b.first.x; });
        row = next;
    }
    std::vector<View*> views;
    for (const auto& [rect, view] : found)
        views.push_back(view);
    return views;
}

void Window::selectKeyView(const View* from, int step)
{
    const std::vector<View*> views = keyViews();
    const int count = int(views.size());
    if (!from)
        from = viewOfResponder(m_firstResponder.lock().get());
    const auto start = std::find(views.begin(), views.end(), from);
    // Without a start, stepping forward begins at -1 and reaches 0, stepping back begins at the
    // count and reaches the last. Adding the count keeps the remainder from being negative.
    int index = start != views.end() ? int(start - views.begin()) : step > 0 ? -1 : count;
    for (int tries = 0; tries < count; ++tries) {
        index = (index + step + count) % count;
        if (!makeFirstResponder(views[index]))
            continue;
        revealInScrollViews(*views[index]);
        return;
    }
}

void Window::selectNextKeyView(const View* after)
{
    selectKeyView(after, 1);
}

void Window::selectPreviousKeyView(const View* before)
{
    selectKeyView(before, -1);
}

} // namespace platform
