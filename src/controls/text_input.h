#pragma once

#include "platform/ui/text_field.h"

// A line of text of a window. Its window hears of every change, also of one by the program, and of the end of editing:
// as the commands that were set for them, or else as the field's id.
class LTextInput : public platform::TextField {
public:
    using platform::TextField::TextField;

    void setText(const std::string& text) override;
    void didChangeText() override;
    void didEndEditing() override;
    bool rightMouseDown(const platform::Event& event) override;
};

// The same for a secret. Only commands that were set are sent.
class LPasswordInput : public platform::TextField {
public:
    explicit LPasswordInput(const platform::Rect& frame) : TextField(frame, true) {}

    void didChangeText() override;
    void didEndEditing() override;
    bool rightMouseDown(const platform::Event& event) override;
};
