/*
 * Adds commands to the platform's field editor: a click, gaining focus and, where the field has a
 * command for it, pasting are sent by key with the field's owner window.
 */
#include "windows/field_editor.h"

#include "platform/ui/text_field.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"

using platform::FieldEditor;

void LFieldEditor::send(const platform::Key& slot)
{
    if (field())
        sendCommandWithKey(*field(), slot, LGetOwnerWindow(field()));
}

bool LFieldEditor::mouseDown(const platform::Event& event)
{
    send(LCommandKeyClick);
    return FieldEditor::mouseDown(event);
}

bool LFieldEditor::becomeFirstResponder()
{
    if (!FieldEditor::becomeFirstResponder())
        return false;
    // Sent only once the base has accepted, so a refused focus sends no command.
    send(LCommandKeyFocus);
    return true;
}

bool LFieldEditor::resignFirstResponder()
{
    select(0, 0);
    return FieldEditor::resignFirstResponder();
}

bool LFieldEditor::willPaste()
{
    if (!field() || getCommandId(*field(), LCommandKeyPaste) == kNoCommand)
        return FieldEditor::willPaste();
    send(LCommandKeyPaste);
    // The command stands in for the paste, so the base isn't asked.
    return false;
}
