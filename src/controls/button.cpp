/*
 * Turns presses, releases and clicks of a platform button into commands for its window, and maps
 * each button type to a platform look. Whether a press command is set decides which event sends
 * the release command: the release itself if there is one, otherwise the click. Both lead to
 * sendRelease, so that a single click does not send it twice.
 */
#include "controls/button.h"

#include "platform/graphics/program_pictures.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"

using platform::ButtonKind;
using platform::Insets;

namespace {

struct Look {
    ButtonKind kind;
    Insets insets;
};

// Push leaves the switch and shares the last return, so a value outside the listed types would
// look like a push button too.
Look LookOf(LButton::Type type)
{
    switch (type) {
    case LButton::Type::Cool:
        return {ButtonKind::Flat, {2, 2, 2, 2}};
    case LButton::Type::Check:
        return {ButtonKind::Flat, {2, 1, 2, 2}};
    case LButton::Type::CheckBox:
        return {ButtonKind::CheckBox, {2, 1, 2, 2}};
    case LButton::Type::Radio:
        return {ButtonKind::Radio, {}};
    case LButton::Type::Help:
        return {ButtonKind::Help, {2, 2, 2, 2}};
    case LButton::Type::CommandLink:
        return {ButtonKind::CommandLink, {}};
    case LButton::Type::OwnerDrawn:
        return {ButtonKind::Painted, {}};
    case LButton::Type::Push:
        break;
    }
    return {ButtonKind::Push, {6, 1, 6, 2}};
}

} // namespace

LButton::LButton(const platform::Rect& frame, int32_t id, std::string_view title) : Button(frame)
{
    setTag(id);
    setCommandUp(id);
    setTitle(std::string(title));
    setType(Type::Push);
}

// Sets everything that depends on the type, so a change from Check to another type also ends
// staying down. A caller that wants another type to stay down must say so after this call.
void LButton::setType(Type type)
{
    m_type = type;
    const Look look = LookOf(type);
    setKind(look.kind);
    setStaysDown(type == Type::Check);
    setInsets(look.insets);
}

void LButton::setPainter(Painter painter)
{
    m_painter = std::move(painter);
    setType(Type::OwnerDrawn);
}

void LButton::draw(platform::Canvas& canvas, const platform::Rect& dirty)
{
    if (m_painter)
        m_painter(canvas, dirty);
}

void LButton::setImageWithResourceID(int32_t image_id)
{
    // The place is read here and setImagePlace merely stores it, so the place has to be set before
    // the picture.
    setPicture(platform::programPicture(image_id), m_image_place);
}

void LButton::setCommandDown(int32_t command)
{
    setCommandId(*this, command, LCommandKeyButtonDown);
}

void LButton::setCommandUp(int32_t command)
{
    setCommandId(*this, command, LCommandKeyButtonUp);
}

bool LButton::hasCommandDown() const
{
    return getCommandId(*this, LCommandKeyButtonDown) != kNoCommand;
}

void LButton::didPress()
{
    sendCommandWithKey(*this, LCommandKeyButtonDown, LGetOwnerWindow(this));
}

void LButton::didRelease()
{
    // With a press command the release counts even when it does not make a click, so that what the
    // press started can be ended.
    if (hasCommandDown())
        sendRelease();
}

void LButton::didClick()
{
    if (!hasCommandDown())
        sendRelease();
}

void LButton::sendRelease()
{
    if (!isEnabled())
        return;
    // The constructor makes the id the release command, so by default it is sent once. With id 5
    // and release command 9, 9 goes out first and then 5; if 5 is also the press command, it went
    // out at the press and is not repeated here.
    const int32_t id = int32_t(tag());
    const int32_t up = getCommandId(*this, LCommandKeyButtonUp);
    const int32_t down = getCommandId(*this, LCommandKeyButtonDown);
    sendCommand(*this, up, LGetOwnerWindow(this));
    // The first command may have ended the window.
    if (id != up && id != down)
        sendCommand(*this, id, LGetOwnerWindow(this));
}
