#pragma once

#include "platform/graphics/color.h"
#include "platform/ui/control.h"
#include "platform/ui/text_field.h"

#include <memory>
#include <optional>
#include <string>

namespace platform {

enum class VerticalAlignment { Top, Center, Bottom };

// What becomes of a text that is wider than its label. One that wraps ends in dots where the label does.
enum class LongText { Wraps, EndsInDots, HasDotsInTheMiddle };

// A text that the user can't change. What happens on it goes on to the views behind.
class Label : public Control {
public:
    explicit Label(const Rect& frame = {});

    void setText(const std::string& text);
    const std::string& text() const { return m_text; }
    void setAlignment(Alignment alignment);
    void setVerticalAlignment(VerticalAlignment alignment);
    void setLongText(LongText behaviour);
    void setColor(std::optional<Color> color); // none: the desktop's
    void setBackground(std::optional<Color> color);

    // Tells people who don't see the window what the control is for.
    void describe(View& control);

    // What a text takes on lines of this width, and all of its height is what a label shows. The lines stand a third of
    // the font's size apart, whatever the font thinks.
    static double heightOf(const std::string& text, const Font& font, double width);

    void draw(Canvas& canvas, const Rect& dirty) override;
    bool acceptsFirstResponder() const override { return false; }
    bool canBecomeKeyView() const override { return false; }

private:
    void nameText(); // for screen readers

    std::string m_text;
    bool m_was_just_named = false;
    std::weak_ptr<View> m_described;
    Alignment m_alignment = Alignment::Left;
    VerticalAlignment m_vertical_alignment = VerticalAlignment::Top;
    LongText m_long_text = LongText::Wraps;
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
