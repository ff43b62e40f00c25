/*
 * Changes and queries buttons by looking them up in the window at every call, so no button pointer
 * is kept that could outlive its button. Owner-drawn buttons call back into the container, which
 * prepares a paint context in pixels and passes it to OnDrawButton. SetWindow has to come first;
 * without a window, no button is found and the calls do nothing.
 */
#include "controls/cool_button_container.h"

#include "controls/button.h"
#include "painting/paint_context.h"
#include "windows/screens.h"
#include "windows/window.h"

LButton* LCoolButtonContainer::Find(int32_t id) const
{
    return m_window ? m_window->FindItem<LButton>(id) : nullptr;
}

void LCoolButtonContainer::SetButtonChecked(int32_t id, bool checked)
{
    LButton* const button = Find(id);
    if (!button)
        return;
    // An owner-drawn button keeps its type, because setType would give it the look of a check
    // button and end its own painting.
    if (button->type() == LButton::Type::OwnerDrawn)
        button->setStaysDown(true);
    else if (button->type() != LButton::Type::Check)
        button->setType(LButton::Type::Check);
    button->setOn(checked);
}

bool LCoolButtonContainer::IsButtonDown(int32_t id) const
{
    const LButton* const button = Find(id);
    return button && (button->isOn() || button->isPressed());
}

void LCoolButtonContainer::SetBorderOnHover(int32_t id, bool border_on_hover)
{
    if (LButton* const button = Find(id))
        button->setBorderOnlyUnderPointer(border_on_hover);
}

void LCoolButtonContainer::SetButtonCommands(int32_t id, int32_t release, int32_t press, bool border_on_hover)
{
    LButton* const button = Find(id);
    if (!button)
        return;
    button->setBorderOnlyUnderPointer(border_on_hover);
    // A press command also moves the release command from the click to the release; see
    // LButton::didRelease.
    button->setCommandDown(press);
    button->setCommandUp(release);
}

void LCoolButtonContainer::SetOwnerDrawn(int32_t id)
{
    // The button may outlive the container. The weak pointer then fails to lock, as m_self goes
    // with the container, and nothing is painted.
    if (LButton* const button = Find(id))
        button->setPainter([container = std::weak_ptr(m_self), id](platform::Canvas& canvas, const auto& dirty) {
            if (const auto still_there = container.lock())
                still_there->DrawButton(id, canvas, dirty);
        });
}

void LCoolButtonContainer::DrawButton(int32_t id, platform::Canvas& canvas, const platform::Rect& dirty)
{
    const LButton* const button = Find(id);
    if (!button)
        return;
    const double scale = button->scale();
    canvas.save();
    // Undoes the view's scale so that one unit is one pixel. At scale 2 a dirty area 10 wide
    // becomes 20, which is why it is multiplied below.
    canvas.scale(1 / scale, 1 / scale);
    LPaintContext context(
        canvas, {dirty.x * scale, dirty.y * scale, dirty.width * scale, dirty.height * scale}, LGetPaintedView(button));
    context.font = LGetViewFont(button);
    OnDrawButton(context, id);
    canvas.restore();
}
