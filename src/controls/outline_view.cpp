/*
 * Turns what the user does in a list or tree into commands for the window that owns it. Selection,
 * double click and check marks send the ids set for them, while the request for a menu goes out as
 * a key command.
 */
#include "controls/outline_view.h"

#include "platform/graphics/program_pictures.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/window.h"

void LItemView::setImages(std::span<const int32_t> image_ids)
{
    for (const int32_t id : image_ids)
        addImage(platform::programPicture(id));
}

void LItemView::send(int32_t command)
{
    sendCommand(*this, command, LGetOwnerWindow(this));
}

bool LItemView::didDoubleClick(platform::Item&)
{
    // Read before sending, so that the result does not depend on what the command's handler
    // changes.
    const bool has_command = m_double_click_command != kNoCommand;
    send(m_double_click_command);
    return has_command;
}

// Ctrl+A selects all rows, unless the window has a use of its own for it.
bool LItemView::keyDown(const platform::Event& event)
{
    const LWindow* const window = LGetOwnerWindow(this);
    return ItemView::keyDown(event) || (window && LKeyFromEvent(event).key == (platform::kCtrl | 'A') &&
                                           window->ContentView()->handleKeyDown(event));
}

// Whoever clicks on the item that is selected already chooses it, too.
void LItemView::noteClick(const platform::Event& event)
{
    if (const platform::Item* const item = itemAt(fromWindow(event.location)); item && item == firstSelected())
        didChangeSelection();
}

bool LItemView::mouseDown(const platform::Event& event)
{
    // This has to come before the base class handles the press, which may move the selection.
    // Later clicks of a series are left out, so a double click does not repeat the selection
    // command.
    if (event.clickCount == 1)
        noteClick(event);
    return ItemView::mouseDown(event);
}

bool LItemView::rightMouseDown(const platform::Event& event)
{
    noteClick(event);
    return ItemView::rightMouseDown(event);
}

bool LItemView::didAskForMenu()
{
    return sendCommandWithKey(*this, LCommandKeyRightClick, LGetOwnerWindow(this));
}
