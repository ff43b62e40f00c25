#pragma once

#include "platform/ui/control.h"
#include "platform/ui/field_editor.h"

#include <functional>
#include <memory>
#include <string>

namespace platform {

enum class Alignment { Left, Center, Right };

// One line of text that the user can change.
class TextField : public Control {
public:
    explicit TextField(const Rect& frame = {}, bool password = false);
    ~TextField() override;

    std::string text() const;
    virtual void setText(const std::string& text);
    void insert(const std::string& text);      // as if typed: over the selection, or at the end when nobody edits
    void setPrompt(const std::string& prompt); // shown while there is no text
    std::string prompt() const;
    void setAlignment(Alignment alignment);
    void setReadOnly(bool read_only);
    bool isReadOnly() const;
    void setMaximumLength(int characters);
    // Sees the whole text as it would be after a change by the user; false refuses the change.
    void setFilter(std::function<bool(const std::string& text)> filter);

    bool isEditing() const { return m_editor && m_editor->field() == this; }
    std::shared_ptr<FieldEditor> editor();

    virtual void didChangeText() {}
    virtual void didEndEditing() {}

    bool mouseDown(const Event& event) override { return editor()->mouseDown(event); }
    bool becomeFirstResponder() override;
    std::shared_ptr<Responder> keyTarget() override { return editor(); }

protected:
    TextField(const Rect& frame, std::unique_ptr<Peer> peer);

private:
    friend class FieldEditor;

    std::shared_ptr<FieldEditor> m_editor;
};

} // namespace platform
