#include "controls/up_down.h"

#include "controls/number_text.h"
#include "controls/text_input.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/stepper.h"
#include "platform/ui/window.h"
#include "windows/command_routing.h"
#include "windows/window.h"

#include <algorithm>

static constexpr double kArrowsWidth = 15;

class LUpDownField::Arrows : public platform::Stepper {
public:
    void didStep() override
    {
        if (LUpDownField* const owner = Owner(*this))
            owner->stepped();
    }
};

class LUpDownField::Field : public LTextInput {
public:
    // The arrows of the keyboard do what those beside the number do.
    bool keyDown(const platform::Event& event) override
    {
        const bool is_up = event.keyCode == platform::kKeyUp;
        LUpDownField* const owner = Owner(*this);
        if (!owner || (event.modifiers & ~platform::kCapsLock) || !(is_up || event.keyCode == platform::kKeyDown))
            return false;
        owner->m_arrows->step(is_up ? 1 : -1);
        owner->stepped();
        return true;
    }

    void didChangeText() override
    {
        if (LUpDownField* const owner = Owner(*this))
            owner->m_arrows->setValue(owner->value());
        LTextInput::didChangeText();
    }

    void didEndEditing() override
    {
        if (LUpDownField* const owner = Owner(*this))
            owner->fieldLeft();
    }
};

// Null once the window has ended.
LUpDownField* LUpDownField::Owner(const View& part)
{
    return static_cast<LUpDownField*>(part.superview());
}

LUpDownField::LUpDownField(const platform::Rect& frame, int32_t id)
    : View(frame), m_field(std::make_shared<Field>()), m_arrows(std::make_shared<Arrows>())
{
    setTag(id);
    m_field->setTag(id + 1);
    LTakeNumbersOnly(*m_field);
    m_field->TextField::setText("0");
    setCommandId(*m_field, id, LCommandKeyTextChange);
    // The arrows come with the edge of a field, which ours covers.
    m_arrows->setInsets({-6, 0, 0, 0});
    addSubview(m_arrows);
    addSubview(m_field);
    setRange(m_minimum, m_maximum, 1);
    frameDidChange();
}

platform::TextField& LUpDownField::field() const
{
    return *m_field;
}

platform::View& LUpDownField::arrows() const
{
    return *m_arrows;
}

void LUpDownField::frameDidChange()
{
    const platform::Rect room = bounds();
    m_field->setFrame({0, 0, std::max(room.width - kArrowsWidth, 0.0), room.height});
    m_arrows->setFrame({room.width - kArrowsWidth, 0, kArrowsWidth, room.height});
}

void LUpDownField::setReadOnly(bool read_only)
{
    m_field->setReadOnly(read_only);
}

void LUpDownField::setDecimals(int decimals)
{
    m_decimals = decimals;
    LTakeNumbersOnly(*m_field, decimals);
    m_field->TextField::setText(LNumberToText(value(), decimals));
}

void LUpDownField::setRange(double minimum, double maximum, double step)
{
    m_minimum = minimum;
    m_maximum = maximum;
    m_arrows->setRange(minimum, maximum, step);
    m_arrows->setValue(value());
}

double LUpDownField::value() const
{
    return LStringToDouble(m_field->text());
}

void LUpDownField::setValue(double value)
{
    const auto held = shared<View>(); // the command may end the window
    m_field->TextField::setText(LNumberToText(value, m_decimals));
    m_arrows->setValue(value);
    // A window that sets the value whenever something has changed would go on for ever.
    if (m_telling)
        return;
    m_telling = true;
    sendCommand(*m_field, int32_t(m_field->tag()), LGetOwnerWindow(this));
    m_telling = false;
}

bool LUpDownField::checkRange()
{
    const double typed = value();
    if (typed >= m_minimum && typed <= m_maximum)
        return true;
    if (LWindow* const window = LGetOwnerWindow(this))
        window->ShowBubbleTip(int32_t(m_field->tag()),
            LFormat("Please input a number between %d and %d", LNumberToInt(m_minimum), LNumberToInt(m_maximum)));
    return false;
}

void LUpDownField::fieldLeft()
{
    const auto held = shared<View>();
    if (!checkRange())
        return;
    const std::string before = m_field->text();
    setValue(value());
    if (m_field->text() != before)
        sendCommandWithKey(*m_field, LCommandKeyTextChange, LGetOwnerWindow(this));
}

void LUpDownField::stepped()
{
    if (m_field->isReadOnly()) {
        m_arrows->setValue(value());
        return;
    }
    const auto held = shared<View>();
    const double value = m_arrows->value();
    if (!m_field->isEditing() && window())
        window()->makeFirstResponder(m_field.get());
    m_field->setText(LNumberToText(value, m_decimals));
    m_field->editor()->selectAll(); // screen readers say a number that changes under the arrows only when it is chosen
}

bool LUpDownField::isEnabled() const
{
    return m_field->isEnabled();
}

void LUpDownField::setEnabled(bool enabled)
{
    m_field->setEnabled(enabled);
    m_arrows->setEnabled(enabled);
}

bool LCheckNumbers(const platform::View& view)
{
    for (const auto& inner : view.subviews()) {
        auto* const number = dynamic_cast<LUpDownField*>(inner.get());
        if (inner->isHidden() || (number && !number->isEnabled()))
            continue;
        if (!number && !LCheckNumbers(*inner))
            return false;
        if (number && !number->checkRange()) {
            number->window()->makeFirstResponder(&number->field());
            return false;
        }
    }
    return true;
}
