#include "controls/button.h"
#include "controls/waiting_frame.h"
#include "platform/ui/keyboard.h"
#include "windows/command_ids.h"
#include "windows/content_view.h"
#include "windows/window_controls.h"

using platform::PicturePlace;
using platform::Rect;
using Type = LButton::Type;

namespace {

std::shared_ptr<LButton> MakeButton(const Rect& frame, int32_t id, std::string_view title, const LButtonStyle& style)
{
    auto button = std::make_shared<LButton>(frame, id, title);
    button->setType(id == kCommandHelp ? Type::Help : style.staysDown ? Type::Check : Type::Cool);
    button->setTitleLeft(style.title == LButtonStyle::Title::Left);
    if (style.hasImage)
        button->setImagePlace(title.empty()                                    ? PicturePlace::Alone
                              : style.title == LButtonStyle::Title::BelowImage ? PicturePlace::Above
                                                                               : PicturePlace::Left);
    return button;
}

} // namespace

void LWindowControls::CreateButton(int32_t id, std::string_view title, const LButtonStyle& style)
{
    AddItem(id, MakeButton(LWaitingFrame(), id, title, style));
}

void LWindowControls::CreateButtonAt(
    int32_t id, std::string_view title, const LButtonStyle& style, double x, double y, double width, double height)
{
    AddItem(id, MakeButton({x - 2, y, width + 4, height + 4}, id, title, style));
}

void LWindowControls::CreatePushButton(int32_t id, std::string_view title)
{
    const Rect frame = LWaitingFrame(96, LCharactersHigh(*this, 1.23f) / GetScaleFactor());
    CreatePushButtonAt(id, title, frame.x, frame.y, frame.width, frame.height);
}

void LWindowControls::CreatePushButtonAt(
    int32_t id, std::string_view title, double x, double y, double width, double height)
{
    CreateButtonAt(id, title, {}, x, y, width, height);
    if (auto* const button = FindItem<LButton>(id))
        button->setType(Type::Push);
    // What is seen of it stands exactly there, level with the fields and buttons on the same line.
    const double scale = GetScaleFactor();
    SetItemRect(id, LRoundPixels(x * scale), LRoundPixels(y * scale), LRoundPixels(width * scale),
        LRoundPixels(height * scale));
}

void LWindowControls::CreateOkButtonAt(double x, double y, double width, std::string_view title)
{
    CreatePushButtonAt(kCommandOK, title, x, y, width, 21);
    ButtonSetDefault(kCommandOK);
}

void LWindowControls::CreateCancelButtonAt(double x, double y, double width)
{
    CreatePushButtonAt(kCommandCancel, "Cancel", x, y, width, 21);
    ButtonSetCancel(kCommandCancel);
}

void LWindowControls::CreateHelpButtonAt(double x, double y)
{
    CreateButtonAt(kCommandHelp, {}, {}, x, y, 21, 21);
}

void LWindowControls::CreateCoolButton(int32_t id)
{
    CreateButton(id, {}, {.hasImage = true});
}

void LWindowControls::CreateCoolTextButton(int32_t id, std::string_view title)
{
    CreateButton(id, title, {.hasImage = true, .title = LButtonStyle::Title::Left});
}

void LWindowControls::CreateCommandLinkButton(int32_t id, std::string_view title, std::string_view note)
{
    const auto button = std::make_shared<LButton>(LWaitingFrame(), id, title);
    button->setType(Type::CommandLink);
    button->setNote(std::string(note));
    AddItem(id, button);
}

void LWindowControls::CreateCheckBox(int32_t id, std::string_view title)
{
    const Rect frame = LWaitingFrame();
    CreateCheckBoxAt(id, title, frame.x, frame.y, frame.width, frame.height);
}

void LWindowControls::CreateCheckBoxAt(
    int32_t id, std::string_view title, double x, double y, double width, double height)
{
    const auto button = std::make_shared<LButton>(Rect{x, y, width, height}, id, title);
    button->setType(Type::CheckBox);
    AddItem(id, button);
}

void LWindowControls::RadioBeginGroup()
{
    ++m_radio_group;
}

void LWindowControls::CreateRadioButtonAt(
    int32_t id, std::string_view title, double x, double y, double width, double height)
{
    const auto button = std::make_shared<LButton>(Rect{x, y, width, height}, id, title);
    button->setType(Type::Radio);
    button->setRadioGroup(m_radio_group);
    AddItem(id, button);
}

void LWindowControls::ButtonSetText(int32_t id, std::string_view title)
{
    if (auto* const button = FindItem<LButton>(id))
        button->setTitle(std::string(title));
}

void LWindowControls::ButtonSetImage(int32_t id, int32_t image_id)
{
    if (auto* const button = FindItem<LButton>(id))
        button->setImageWithResourceID(image_id);
}

void LWindowControls::ButtonSetKey(int32_t id, uint16_t key_code)
{
    auto* const button = FindItem<LButton>(id);
    if (!button)
        return;
    if (button->type() != Type::CommandLink)
        button->setType(Type::Push);
    button->setKey(key_code);
}

void LWindowControls::ButtonSetDefault(int32_t id)
{
    ButtonSetKey(id, platform::kKeyReturn);
}

void LWindowControls::ButtonSetCancel(int32_t id)
{
    ButtonSetKey(id, platform::kKeyEscape);
}

void LWindowControls::SetItemCheck(int32_t id, bool checked)
{
    if (auto* const button = FindItem<LButton>(id))
        button->setOn(checked);
}

bool LWindowControls::GetItemCheck(int32_t id) const
{
    const auto* const button = FindItem<LButton>(id);
    return button && button->isOn();
}
