#include "controls/number_text.h"

#include "foundation/texts/text_utilities.h"
#include "platform/ui/text_field.h"

#include <algorithm>
#include <charconv>

namespace {

const platform::Key kTakesNumbersOnly;

bool CanBecomeNumber(std::string_view text)
{
    if (text.starts_with('-'))
        text.remove_prefix(1);
    return text.find_first_not_of("0123456789.") == text.npos && std::count(text.begin(), text.end(), '.') <= 1;
}

} // namespace

std::string LNumberToText(double value)
{
    char text[32];
    const auto end = std::to_chars(std::begin(text), std::end(text), value, std::chars_format::general, 12).ptr;
    return {text, end};
}

int32_t LTextToInt(std::string_view text)
{
    return int32_t(std::clamp<int64_t>(LStringToInt64(text), INT32_MIN, INT32_MAX));
}

int32_t LNumberToInt(double value)
{
    return int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX)));
}

void LTakeNumbersOnly(platform::TextField& field)
{
    field.setValue(kTakesNumbersOnly, 1);
    field.setFilter(CanBecomeNumber);
}

bool LTakesNumbersOnly(const platform::TextField& field)
{
    return field.value(kTakesNumbersOnly);
}
