/*
 * A slider whose position grows upwards when it stands upright, and the window methods that reach
 * it by id. Positions are mirrored on their way to and from the slider's value. While the knob is
 * dragged, each change first moves the value tip and then sends its command; start and end of the
 * drag have commands of their own. The window methods do nothing for an id without a track bar.
 */
#include "controls/track_bar.h"

#include "controls/tooltip.h"
#include "controls/waiting_frame.h"
#include "windows/command_routing.h"
#include "windows/window.h"

#include <utility>

LTrackBar::LTrackBar(const platform::Rect& frame) : Slider(frame), m_was_vertical(isVertical())
{
    setTickMarks(10);
}

void LTrackBar::setPosition(int32_t position)
{
    // Upright, the value is mirrored within the range: from 0 to 100, position 30 is stored as 70,
    // and position() turns 70 back into 30.
    setValue(isVertical() ? maximum() + minimum() - position : position);
}

int32_t LTrackBar::position() const
{
    const int32_t value = int32_t(this->value());
    return isVertical() ? int32_t(maximum() + minimum()) - value : value;
}

// It keeps its position when it is turned, as one is that has no room for a while.
void LTrackBar::frameDidChange()
{
    // Only a turn mirrors the value; a mere change of size leaves it. The new direction is stored
    // in the same step, so one turn isn't counted twice.
    if (std::exchange(m_was_vertical, isVertical()) != isVertical())
        setValue(maximum() + minimum() - value());
}

void LTrackBar::showValue()
{
    LWindow* const window = LGetOwnerWindow(this);
    // Changes made by the program outside a drag show no tip.
    if (!window || !m_shows_value_tip || !m_is_tracking)
        return;
    window->SetToolTipText(m_value_tip, std::to_string(position()));
    if (!m_value_tip.tip)
        return;
    const platform::Rect knob = this->knob();
    m_value_tip.tip->setTooltipPlace(LTooltip::Place::Above);
    m_value_tip.tip->moveToPoint({knob.x + knob.width / 2, knob.y}, *this);
    m_value_tip.tip->show();
}

void LTrackBar::didBeginTracking()
{
    // Set first, since showValue() does nothing without it.
    m_is_tracking = true;
    showValue();
    sendCommandWithKey(*this, LCommandKeyTrackStart, LGetOwnerWindow(this));
}

void LTrackBar::didChangeValue()
{
    showValue();
    sendCommandWithKey(*this, LCommandKeyValueChange, LGetOwnerWindow(this));
}

void LTrackBar::didEndTracking()
{
    m_is_tracking = false;
    if (m_value_tip.tip)
        m_value_tip.tip->hide();
    sendCommandWithKey(*this, LCommandKeyTrackEnd, LGetOwnerWindow(this));
}

void LWindowControls::CreateTrackBar(int32_t id)
{
    AddItem(id, std::make_shared<LTrackBar>(LWaitingFrame(500, 20)));
}

void LWindowControls::TrackBarSetRange(int32_t id, int32_t minimum, int32_t maximum)
{
    if (auto* const bar = FindItem<LTrackBar>(id))
        bar->setRange(minimum, maximum, 1);
}

void LWindowControls::TrackBarSetPos(int32_t id, int32_t position)
{
    if (auto* const bar = FindItem<LTrackBar>(id))
        bar->setPosition(position);
}

void LWindowControls::TrackBarSetKnobThickness(int32_t id, int32_t thickness)
{
    // Given in the window's scaled units: 30 at a factor of 1.5 makes a knob of 20.
    if (auto* const bar = FindItem<LTrackBar>(id))
        bar->setKnobThickness(thickness / GetScaleFactor());
}

int32_t LWindowControls::TrackBarGetPos(int32_t id) const
{
    const auto* const bar = FindItem<LTrackBar>(id);
    // 0 also stands for a missing bar, so it can't be told from a real position 0.
    return bar ? bar->position() : 0;
}

void LWindowControls::TrackBarSetCommand(int32_t id, int32_t command)
{
    // Fills the slot that didChangeValue() sends; the commands for start and end of a drag stay as
    // they are.
    if (auto* const bar = FindItem<LTrackBar>(id))
        setCommandId(*bar, command, LCommandKeyValueChange);
}
