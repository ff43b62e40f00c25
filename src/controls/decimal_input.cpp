/*
 * Passes a range, a number of decimals and values on to an up-down field, which it holds weakly,
 * so that the field may go first.
 */
#include "controls/decimal_input.h"

#include "controls/up_down.h"
#include "windows/window.h"

void LDecimalInputControl::Attach(
    LWindow& window, int32_t id, int decimals, double minimum, double maximum, double step)
{
    auto* const field = window.FindItem<LUpDownField>(id);
    // If the id names no such field, an earlier attachment stays in force.
    if (!field)
        return;
    m_field = field->shared<LUpDownField>();
    field->setDecimals(decimals);
    field->setRange(minimum, maximum, step);
}

void LDecimalInputControl::SetValue(double value)
{
    if (const auto field = m_field.lock())
        field->setValue(value);
}

double LDecimalInputControl::GetValue() const
{
    const auto field = m_field.lock();
    return field ? field->value() : 0;
}
