#pragma once

#include "platform/ui/responder.h"

#include <string>

namespace platform {

class TextField;

// A text with a caret: the field editor of a text field, or a multi-line text view. Ask the first responder for it:
//     dynamic_cast<TextEditing*>(window.firstResponder())
class TextEditing {
public:
    virtual ~TextEditing() = default;

    virtual bool isEditable() const = 0;
    virtual bool isRichText() const { return false; }

    // Ctrl+X, C, V, A, Z and the other keys that edit come here before any other shortcut.
    virtual bool performKeyEquivalent(const Event& event) = 0;

    // In characters.
    virtual int selectionStart() const = 0;
    virtual int selectionLength() const = 0;
    virtual void select(int start, int length) = 0;
    virtual void selectAll() = 0;

    virtual void cut() = 0;
    virtual void copy() = 0;
    virtual void paste() = 0;
    virtual void undo() = 0;
    virtual void redo() = 0;
};

// Does what Ctrl+X, C, V, A, Z and Shift+Ctrl+Z stand for; false for all other keys.
bool performEditingKey(TextEditing& text, const Event& event);

// The first responder while a text field is edited. Each field has one of its own, made by the window's delegate or, if
// it makes none, by the field. Editing begins when the field becomes first responder, and ends, with the text
// committed, when another one does.
class FieldEditor : public Responder, public TextEditing {
public:
    TextField* field() const { return m_field; } // null while nothing is edited

    // Subclasses may take more.
    bool performKeyEquivalent(const Event& event) override;

    // False refuses what the user wants to paste.
    virtual bool willPaste() { return true; }

    bool isEditable() const override;
    int selectionStart() const override;
    int selectionLength() const override;
    void select(int start, int length) override;
    void selectAll() override;
    void cut() override;
    void copy() override;
    void paste() override;
    void undo() override;
    void redo() override;

    Responder* nextResponder() const override; // the field
    bool acceptsFirstResponder() const override { return m_field; }
    bool resignFirstResponder() override;

private:
    friend class TextField;
    TextField* m_field = nullptr;
};

} // namespace platform
