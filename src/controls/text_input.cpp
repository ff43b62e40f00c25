/*
 * Turns edits and right clicks in text fields into commands for the owner window, where changes
 * and ends of editing in the plain field fall back on its tag and the rest go by the command slot
 * alone.
 */
#include "controls/text_input.h"

#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/window.h"

namespace {

void SendOrId(LTextInput& field, const platform::Key& slot)
{
    const int32_t command = getCommandId(field, slot);
    sendCommand(field, command == kNoCommand ? int32_t(field.tag()) : command, LGetOwnerWindow(&field));
}

} // namespace

void LTextInput::setText(const std::string& text)
{
    // Text that stays the same sends nothing, so a handler that writes it back doesn't start a
    // loop.
    if (text == this->text())
        return;
    TextField::setText(text);
    didChangeText();
}

void LTextInput::didChangeText()
{
    // Before the command, so that a bubble its handler opens stays.
    if (LWindow* const window = LGetOwnerWindow(this))
        window->HideBubbleTipElsewhere(*this);
    SendOrId(*this, LCommandKeyTextChange);
}

void LTextInput::didEndEditing()
{
    SendOrId(*this, LCommandKeyEditEnd);
}

bool LTextInput::rightMouseDown(const platform::Event&)
{
    sendCommandWithKey(*this, LCommandKeyRightClick, LGetOwnerWindow(this));
    return false; // its menu follows
}

void LPasswordInput::didChangeText()
{
    sendCommandWithKey(*this, LCommandKeyTextChange, LGetOwnerWindow(this));
}

void LPasswordInput::didEndEditing()
{
    sendCommandWithKey(*this, LCommandKeyEditEnd, LGetOwnerWindow(this));
}

bool LPasswordInput::rightMouseDown(const platform::Event&)
{
    sendCommandWithKey(*this, LCommandKeyRightClick, LGetOwnerWindow(this));
    return false;
}
