/*
 * Creates a window's text inputs, number fields with arrows and edit views, and changes or reads
 * them later by id. Each creating call builds a view and hands it to AddItem under its id. The
 * later calls look the id up, mostly as the type they need, and do nothing when that finds no
 * control; the number getters then answer 0.
 */
#include "controls/alignment.h"
#include "controls/edit_view.h"
#include "controls/number_text.h"
#include "controls/text_input.h"
#include "controls/up_down.h"
#include "controls/waiting_frame.h"
#include "windows/command_routing.h"
#include "windows/window.h"
#include "windows/window_controls.h"

#include <algorithm>

using platform::Rect;
using platform::TextField;

namespace {

constexpr double kInputHeight = 21; // points

// The password flag picks the class; from there on both kinds are handled as a TextField, so
// alignment, read-only and numbers-only apply to either.
std::shared_ptr<TextField> MakeInput(const Rect& frame, const LEditFlags& flags)
{
    std::shared_ptr<TextField> field;
    if (flags.password)
        field = std::make_shared<LPasswordInput>(frame);
    else
        field = std::make_shared<LTextInput>(frame);
    field->setAlignment(LToPlatform(flags.align));
    field->setReadOnly(flags.readOnly);
    if (flags.numbersOnly)
        LTakeNumbersOnly(*field);
    return field;
}

} // namespace

void LWindowControls::CreateTextInput(int32_t id, const LEditFlags& flags)
{
    AddItem(id, MakeInput(LWaitingFrame(500, kInputHeight), flags));
}

void LWindowControls::CreateTextInputAt(int32_t id, const LEditFlags& flags, double x, double y, double width)
{
    AddItem(id, MakeInput({x, y, width, kInputHeight}, flags));
}

void LWindowControls::TextInputSetMaxLength(int32_t id, int32_t characters)
{
    if (auto* const text = FindItem<LEditView>(id))
        text->setMaximumLength(characters);
    else if (auto* const field = FindItem<LTextInput>(id))
        field->setMaximumLength(characters);
}

void LWindowControls::TextInputSetPrompt(int32_t id, std::string_view text)
{
    if (auto* const field = FindItem<LTextInput>(id))
        field->setPrompt(std::string(text));
}

void LWindowControls::SetItemFilter(int32_t id, TextFilter accepts)
{
    auto* const field = FindItem<TextField>(id);
    // A numbers-only field is left as it is, so the filter given here has no effect on it.
    if (!field || LTakesNumbersOnly(*field))
        return;
    // The owner window is looked up at each call instead of being captured. With no owner or an
    // empty filter the answer is false.
    field->setFilter([field, accepts = std::move(accepts)](const std::string& text) {
        LWindow* const window = LGetOwnerWindow(field);
        return window && accepts && accepts(window, text);
    });
}

void LWindowControls::CreateUpDownAt(int32_t id, const LEditFlags& flags, double x, double y, double width)
{
    // LCharactersHigh counts pixels while the frame is in points, hence the division: 42 pixels at
    // a scale of 2 make 21 points.
    const double height = LCharactersHigh(*this, 1.29f) / GetScaleFactor();
    const auto up_down = std::make_shared<LUpDownField>(Rect{x, y, width, height}, id);
    up_down->setReadOnly(flags.readOnly);
    AddItem(id, up_down);
}

void LWindowControls::UpDownSetRange(int32_t id, double minimum, double maximum, double step)
{
    if (auto* const up_down = FindItem<LUpDownField>(id))
        up_down->setRange(minimum, maximum, step);
}

void LWindowControls::UpDownSetValue(int32_t id, double value)
{
    if (auto* const up_down = FindItem<LUpDownField>(id))
        up_down->setValue(value);
}

int32_t LWindowControls::UpDownGetValue(int32_t id) const
{
    const auto* const up_down = FindItem<LUpDownField>(id);
    // Cut to the maximum first, then raised to the minimum: in a range of 0 to 10, 12 gives 10 and
    // -3 gives 0.
    return up_down ? LNumberToInt(std::max(std::min(up_down->value(), up_down->max()), up_down->min())) : 0;
}

int32_t LWindowControls::UpDownGetRawValue(int32_t id) const
{
    const auto* const up_down = FindItem<LUpDownField>(id);
    // Not held to the range, so a caller can tell that the number in the field lies outside it.
    return up_down ? LNumberToInt(up_down->value()) : 0;
}

void LWindowControls::UpDownSetCommand(int32_t id, int32_t command)
{
    if (platform::View* const view = GetControlView(id))
        setCommandId(*view, command, LCommandKeyTextChange);
}

bool LWindowControls::CheckNumbers() const
{
    // Without a content view the answer is false, the same as for a failed check.
    return ContentView() && LCheckNumbers(*ContentView());
}

void LWindowControls::CreateEditView(int32_t id, const LEditFlags& flags)
{
    AddItem(id, std::make_shared<LEditView>(LWaitingFrame(), flags));
}

void LWindowControls::CreateEditViewAt(
    int32_t id, const LEditFlags& flags, double x, double y, double width, double height)
{
    AddItem(id, std::make_shared<LEditView>(Rect{x, y, width, height}, flags));
}
