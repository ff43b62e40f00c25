/*
 * Shrinks a window that its screen can't hold and moves its controls into a scroll view. The
 * visible size is worked out first, and a window that fits is left alone. Controls above the
 * button row move to a new parent that keeps their full area, while the row itself shifts up and
 * sideways to the new edges. The focus is taken away before the move and given back at the end.
 */
#include "windows/dialogs/scrolled_controls.h"

#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/window.h"
#include "windows/window_guard.h"

#include <algorithm>
#include <memory>
#include <vector>

using platform::Rect;
using platform::Size;
using platform::View;

namespace {

class ScrolledControls : public platform::ScrollView, public LControlGroup {
public:
    explicit ScrolledControls(const Rect& frame) : ScrollView(frame, true, true) { setTag(kNoCommand); }

    void didScroll() override
    {
        // Scrolling would move the controls away from under an open tip.
        if (LWindow* const window = LGetOwnerWindow(this))
            window->HideBubbleTip();
    }
};

class Controls : public View, public LControlGroup {
public:
    explicit Controls(const Rect& frame) : View(frame) { setTag(kNoCommand); }
};

// Where the row of buttons begins, with the line above it; the lower edge when there is none.
double FindButtonRow(const LWindow& window)
{
    double top = window.ContentView()->frame().height;
    for (const int32_t id : {kButtonRowSeparator, kCommandOK, kCommandCancel, kCommandHelp})
        if (const View* const control = window.GetItem(id); control && control->frame().bottom() > 0)
            top = std::min(top, control->frame().y);
    return top;
}

// As large as the screen has room for, with the scrollers beside what is too large.
Size FindVisibleSize(const platform::Window& native, Size content)
{
    const Size frame = native.frame().size(), room = native.screen().visibleFrame.size();
    const double scroller = platform::ScrollView::scrollerWidth();
    const Size around = {frame.width - content.width, frame.height - content.height};
    const bool is_too_wide = frame.width > room.width, is_too_high = frame.height > room.height;
    // A scroller for one direction takes room in the other. Content of 800 by 900 in a frame of
    // 800 by 928, with room for 1440 by 800 and scrollers of 15, becomes 815 by 772.
    return {std::min(content.width + (is_too_high ? scroller : 0), room.width - around.width),
        std::min(content.height + (is_too_wide ? scroller : 0), room.height - around.height)};
}

} // namespace

void LScrollControls(LWindow& window)
{
    platform::Window& native = *window.GetNativeWindow();
    const Size content = window.ContentView()->frame().size(), visible = FindVisibleSize(native, content);
    if (visible.width >= content.width && visible.height >= content.height)
        return;

    const LWindowGuard still_there(window);
    // Held weakly, as the control may be gone by the time the focus returns.
    const std::weak_ptr<platform::Responder> focused = native.firstResponder()->shared<platform::Responder>();
    native.makeFirstResponder(nullptr);
    // Giving up the focus can run handlers, and these may close the window.
    if (!still_there || !window.IsAlive())
        return;
    const double row = FindButtonRow(window);
    // One of these can be negative: in the example above, 800 - 815 is -15, and the buttons at the
    // right then move 15 further right.
    const double missing_width = content.width - visible.width, missing_height = content.height - visible.height;
    // With the row at 850 and 128 missing, the scrolled part is 722 high and the row moves to 722,
    // directly below it.
    const auto scrolled = std::make_shared<ScrolledControls>(Rect{0, 0, visible.width, row - missing_height});
    const auto controls = std::make_shared<Controls>(Rect{0, 0, content.width, row});
    // A copy of the list, as the loop moves controls to another parent.
    const std::vector<std::shared_ptr<View>> all = window.ContentView()->subviews();
    for (const std::shared_ptr<View>& control : all) {
        Rect frame = control->frame();
        // The middle of a control decides, so one that slightly overlaps the row's upper edge
        // still scrolls.
        if (frame.y + frame.height / 2 < row) {
            controls->addSubview(control);
            continue;
        }
        frame.y -= missing_height;
        if (frame.width > content.width / 2) // the line above the buttons
            frame.width -= missing_width;
        else if (frame.x + frame.width / 2 > content.width / 2) // which stay as far from the right edge
            frame.x -= missing_width;
        control->setFrame(frame);
    }
    scrolled->setDocumentView(controls);
    window.ContentView()->addSubview(scrolled);
    const double scale = window.GetScaleFactor();
    // Frames are in points, but the window takes its size in pixels.
    window.SetWindowSize(LRoundPixels(visible.width * scale), LRoundPixels(visible.height * scale));
    if (const auto view = focused.lock())
        native.makeFirstResponder(view.get());
}
