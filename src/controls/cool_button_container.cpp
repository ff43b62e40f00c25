#include "controls/cool_button_container.h"

#include "controls/button.h"
#include "windows/window.h"

LCocoaButtonImpl* LCoolButtonContainer::Find(int32_t id) const
{
    return m_window ? m_window->FindItem<LCocoaButtonImpl>(id) : nullptr;
}

void LCoolButtonContainer::SetButtonChecked(int32_t id, bool checked)
{
    LCocoaButtonImpl* const button = Find(id);
    if (!button)
        return;
    if (button->type() != LCocoaButtonImpl::Type::Check)
        button->setType(LCocoaButtonImpl::Type::Check);
    button->setOn(checked);
}

bool LCoolButtonContainer::IsButtonDown(int32_t id) const
{
    const LCocoaButtonImpl* const button = Find(id);
    return button && button->isOn();
}

void LCoolButtonContainer::SetBorderOnHover(int32_t id, bool border_on_hover)
{
    if (LCocoaButtonImpl* const button = Find(id))
        button->setBorderOnlyUnderPointer(border_on_hover);
}

void LCoolButtonContainer::SetButtonCommands(int32_t id, int32_t release, int32_t press, bool border_on_hover)
{
    LCocoaButtonImpl* const button = Find(id);
    if (!button)
        return;
    button->setBorderOnlyUnderPointer(border_on_hover);
    button->setCommandDown(press);
    button->setCommandUp(release);
}
