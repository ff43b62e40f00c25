#pragma once

#include "platform/ui/button.h"

#include <cstdint>
#include <functional>
#include <string_view>

// A button of a window. It has two commands: one for the moment when it is pressed, and one for the click, or for the
// release where there is a command for the press. Unless it is told otherwise, a click sends the button's id.
class LButton : public platform::Button {
public:
    LButton(const platform::Rect& frame, int32_t id, std::string_view title);

    // A cool button is drawn flat; a check button is one that stays down.
    enum class Type { Push, Cool, Check, CheckBox, Radio, Help, CommandLink, OwnerDrawn };
    void setType(Type type);
    Type type() const { return m_type; }

    // Makes it an owner-drawn button, which this paints.
    using Painter = std::function<void(platform::Canvas& canvas, const platform::Rect& dirty)>;
    void setPainter(Painter painter);

    void setImagePlace(platform::PicturePlace place) { m_image_place = place; }
    void setImageWithResourceID(int32_t image_id);

    void setCommandDown(int32_t command);
    void setCommandUp(int32_t command);

    void didPress() override;
    void didRelease() override;
    void didClick() override;
    void draw(platform::Canvas& canvas, const platform::Rect& dirty) override;

private:
    bool hasCommandDown() const;
    void sendRelease();

    Type m_type = Type::Push;
    platform::PicturePlace m_image_place = platform::PicturePlace::None;
    Painter m_painter;
};
