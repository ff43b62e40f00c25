#include "authoring/menus/template_values.h"

#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cstdint>
#include <string>

int ReadTemplateNumber(std::string_view text)
{
    constexpr int64_t kFarAway = 2000;
    return int(std::clamp(LStringToInt64(text), -kFarAway, kFarAway));
}

LGuiColor ReadTemplateColor(std::string_view text)
{
    constexpr size_t kDigits = 6;
    std::string digits;
    for (const char character : text) {
        if (character == 'x' || character == 'X')
            digits.clear();
        else
            digits += character;
        if (digits.size() == kDigits)
            break;
    }
    digits.resize(kDigits, '0');
    const auto value = [&](size_t i) {
        const char digit = digits[i];
        const bool is_letter = (digit >= 'a' && digit <= 'f') || (digit >= 'A' && digit <= 'F');
        return is_letter ? (digit | 0x20) - 'a' + 10 : digit - '0';
    };
    const auto channel = [&](size_t i) { return uint8_t(value(i) * 16 + value(i + 1)); };
    return {{channel(0), channel(2), channel(4)}};
}
