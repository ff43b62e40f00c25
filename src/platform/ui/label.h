#pragma once

#include "platform/graphics/color.h"
#include "platform/ui/control.h"
#include "platform/ui/text_field.h"

#include <optional>
#include <string>

namespace platform {

enum class VerticalAlignment { Top, Center, Bottom };

// What becomes of a text that is wider than its label.
enum class LongText { Wraps, EndsInDots, HasDotsInTheMiddle };

// A text that the user can't change. What happens on it goes on to the views behind.
class Label : public Control {
public:
    explicit Label(const Rect& frame = {});

    void setText(const std::string& text);
    const std::string& text() const { return m_text; }
    void setAlignment(Alignment horizontal, VerticalAlignment vertical = VerticalAlignment::Top);
    void setLongText(LongText behaviour);
    void setColor(std::optional<Color> color); // none: the desktop's
    void setBackground(std::optional<Color> color);

    bool acceptsFirstResponder() const override { return false; }
    bool canBecomeKeyView() const override { return false; }

private:
    std::string m_text;
};

// A text that does something when it is clicked.
class Link : public Label {
public:
    explicit Link(const Rect& frame = {});

    virtual void didClick() {}

    bool acceptsFirstResponder() const override { return isEnabled(); }
    bool canBecomeKeyView() const override { return true; }
    bool mouseDown(const Event& event) override;
    bool mouseUp(const Event& event) override;
    bool keyDown(const Event& event) override;
};

} // namespace platform
