/*
 * Converts between numbers and the texts of fields, and restricts what can be typed there.
 */
#include "controls/number_text.h"

#include "foundation/texts/text_utilities.h"
#include "platform/ui/text_field.h"

#include <algorithm>
#include <charconv>

namespace {

const platform::Key kTakesNumbersOnly;

// Unfinished numbers pass, since the user has to type through them: an empty text, "-" and "5."
// With 2 decimals "-1.25" passes and "1.255" does not.
bool CanBecomeNumber(std::string_view text, int decimals)
{
    if (text.starts_with('-'))
        text.remove_prefix(1);
    const size_t point = std::min(text.find('.'), text.size());
    // Without a point, the inner min keeps substr from starting beyond the end, which would throw.
    const std::string_view fraction = text.substr(std::min(point + 1, text.size()));
    return text.substr(0, point).find_first_not_of("0123456789") == text.npos &&
           fraction.find_first_not_of("0123456789") == text.npos &&
           (decimals == kAnyDecimals || int(fraction.size()) <= decimals);
}

} // namespace

std::string LNumberToText(double value, int decimals)
{
    char text[400]; // the largest one has 309 digits
    const auto result =
        decimals == kAnyDecimals
            ? std::to_chars(std::begin(text), std::end(text), value, std::chars_format::general, 12)
            : std::to_chars(std::begin(text), std::end(text), value, std::chars_format::fixed, decimals);
    return {text, result.ptr};
}

int32_t LTextToInt(std::string_view text)
{
    // Clamped while still in 64 bits, so that a number too large ends at the limit instead of
    // wrapping round.
    return int32_t(std::clamp<int64_t>(LStringToInt64(text), INT32_MIN, INT32_MAX));
}

int32_t LNumberToInt(double value)
{
    // Converting a double outside the range of int32_t is undefined, so the clamp comes first.
    return int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX)));
}

void LTakeNumbersOnly(platform::TextField& field, int decimals, std::function<bool(std::string_view text)> knows)
{
    field.setValue(kTakesNumbersOnly, 1);
    field.setFilter([decimals, knows = std::move(knows)](const std::string& text) {
        return CanBecomeNumber(text, decimals) || (knows && knows(text));
    });
}

bool LTakesNumbersOnly(const platform::TextField& field)
{
    return field.value(kTakesNumbersOnly);
}
