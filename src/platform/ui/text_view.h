#pragma once

#include "platform/ui/control.h"
#include "platform/ui/field_editor.h"
#include "platform/ui/text_field.h"

#include <functional>
#include <string>

namespace platform {

enum class LetterCase { AsTyped, Lower, Upper };

// A text of many lines, with its own scrollers.
class TextView : public Control, public TextEditing {
public:
    struct Options {
        bool readOnly = false;
        bool rich = false;       // keeps the fonts and colours of what is pasted
        bool findsLinks = false; // web and mail addresses in the text can be clicked
        LetterCase letterCase = LetterCase::AsTyped;
        bool singleLine = false;
        bool horizontalScroller = false;
        bool verticalScroller = true;
        bool bordered = true;
    };
    TextView(const Rect& frame, const Options& options);

    std::string text() const;
    virtual void setText(const std::string& text);
    void setAlignment(Alignment alignment);
    void setMaximumLength(int characters);
    // Changes what the user types or pastes, before it is inserted.
    void setInputRule(std::function<std::string(const std::string& typed)> rule);

    virtual void didChangeText() {}
    virtual void didEndEditing() {}
    virtual void didClickLink(const std::string& /* address */) {}

    bool performKeyEquivalent(const Event& event) override;
    bool resignFirstResponder() override;
    bool isEditable() const override;
    bool isRichText() const override;
    int selectionStart() const override;
    int selectionLength() const override;
    void select(int start, int length) override;
    void selectAll() override;
    void cut() override;
    void copy() override;
    void paste() override;
    void undo() override;
    void redo() override;
};

} // namespace platform
