/*
 * Creates controls that are painted by the program and adds them to the content view, inside a
 * scroll view when a scroller is wanted. All calls end in CreatePaintControlAt.
 */
#include "windows/window_controls.h"

#include "windows/command_ids.h"
#include "windows/content_view.h"
#include "windows/paint_control_view.h"
#include "windows/scroll_view.h"

using platform::Rect;

platform::View* LWindowControls::CreatePaintControlView(int32_t id)
{
    return CreatePaintControlAt(id, 0, 0, 0, 0, {});
}

void LWindowControls::CreatePaintControl(int32_t id, const LPaintControlFlags& flags)
{
    CreatePaintControlAt(id, 0, 0, 0, 0, flags);
}

platform::View* LWindowControls::CreatePaintControlAt(
    int32_t id, double x, double y, double width, double height, const LPaintControlFlags& flags)
{
    if (!ContentView())
        return nullptr;
    const Rect frame{x, y, width, height};
    const bool scrolls = flags.horizontalScroller || flags.verticalScroller;
    // With scrollers the id belongs to the scroll view, and the painted view inside gets none.
    const auto painted = std::make_shared<LPaintControlView>(frame, scrolls ? kNoCommand : id);
    painted->setIgnoresMouseEvents(flags.ignoresMouse);
    std::shared_ptr<platform::View> control = painted;
    if (scrolls) {
        const auto frame_view =
            std::make_shared<LNativeScrollView>(frame, id, flags.horizontalScroller, flags.verticalScroller);
        // The frame given counts from the content view; inside the scroll view the painted view
        // begins at its origin instead.
        painted->setFrame({{}, {}, frame_view->contentSize().width, frame_view->contentSize().height});
        frame_view->setDocumentView(painted);
        control = frame_view;
    }
    ContentView()->addSubview(control);
    // The outer view: with scrollers the scroll view, not the painted one.
    return control.get();
}
