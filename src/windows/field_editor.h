#pragma once

#include "platform/ui/field_editor.h"

// Edits the text field that has the keyboard, and tells the field's window what happens in it.
class LFieldEditor : public platform::FieldEditor {
public:
    bool mouseDown(const platform::Event& event) override;
    bool becomeFirstResponder() override;
    bool resignFirstResponder() override;

    // A field with a command for pasting gets that command instead.
    bool willPaste() override;

private:
    void send(const platform::Key& slot);
};
