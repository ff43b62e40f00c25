#pragma once

#include "platform/graphics/picture.h"
#include "platform/ui/control.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

enum class ButtonKind {
    Push,
    Flat, // drawn as part of a tool bar
    CheckBox,
    Radio, // turning one on turns off the others of its group
    Help,
    CommandLink, // a large one that explains itself
    Painted,     // by View::draw
};

enum class PicturePlace { None, Alone, Left, Above };

class Button : public Control {
public:
    explicit Button(const Rect& frame = {}, ButtonKind kind = ButtonKind::Push);

    ButtonKind kind() const { return m_kind; }
    void setKind(ButtonKind kind); // keeps everything else

    void setTitle(const std::string& title);
    const std::string& title() const { return m_title; }
    void setPicture(const Picture& picture, PicturePlace place);
    void setPicturePlace(PicturePlace place);
    void setTitleLeft(bool left);          // else it is centred
    void setNote(const std::string& note); // of a command link: shown below the title

    // Check boxes and radio buttons show it with their mark; a flat button that stays down is pressed while it is on.
    void setOn(bool on);
    bool isOn() const;
    bool isPressed() const;                                  // by the mouse or a key, just now
    void setRadioGroup(int group) { m_radio_group = group; } // among the buttons of the same superview
    void setStaysDown(bool stays);
    bool staysDown() const { return m_stays_down; }
    void setBorderOnlyUnderPointer(bool only);

    // Return or Escape (keyboard.h) press the button when nothing else wants them. The one for Return is drawn as the
    // default button.
    void setKey(std::optional<uint16_t> key_code);
    std::optional<uint16_t> key() const { return m_key; }
    void click(); // as if the user had

    virtual void didPress() {}
    virtual void didRelease() {} // wherever the mouse was let go
    virtual void didClick() {}   // let go over the button; isOn has changed already

    bool keyDown(const Event& event) override; // Return, where Tab led here; the arrows go through a radio group
    bool canBecomeKeyView() const override;    // Tab stops there once, where it is on
    bool performKeyEquivalent(const Event& event) override;

protected:
    void scaleDidChange() override;

private:
    void dress();
    bool takesReturn() const;
    std::vector<Button*> radioGroup() const;
    std::vector<Button*> usableRadioGroup() const; // by the keyboard

    ButtonKind m_kind;
    std::string m_title;
    std::string m_note;
    int m_radio_group = 0;
    Picture m_picture;
    PicturePlace m_picture_place = PicturePlace::None;
    std::optional<uint16_t> m_key;
    bool m_title_left = false;
    bool m_stays_down = false;
    bool m_border_under_pointer = false;
};

} // namespace platform
