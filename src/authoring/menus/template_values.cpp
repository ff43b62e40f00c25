/*
 * Translates between the words, numbers and colours of templates and the program's own values.
 * Each word table is indexed by the value of its enum, so writing is a lookup, and reading is a
 * search that ignores case.
 */
#include "authoring/menus/template_values.h"

#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string>

static constexpr const char* kFitWords[] = {"none", "crop", "letterbox", "stretch"};
// The order has to follow the values of MenuItem::Align. An empty text matches index 1.
static constexpr const char* kAlignWords[] = {"top", "", "bottom", "left", "right"};

template<size_t count>
static size_t FindWord(const char* const (&words)[count], std::string_view word, size_t otherwise)
{
    const auto found = std::ranges::find_if(words, [&](const char* known) { return LCompareNoCase(known, word) == 0; });
    return found == std::end(words) ? otherwise : found - std::begin(words);
}

const char* GetFitWord(MenuPage::Fit fit)
{
    return kFitWords[fit];
}

const char* GetAlignWord(MenuItem::Align align)
{
    return kAlignWords[align];
}

MenuPage::Fit ReadFit(std::string_view word)
{
    return MenuPage::Fit(FindWord(kFitWords, word, MenuPage::kUnscaled));
}

MenuItem::Align ReadAlign(std::string_view word)
{
    return MenuItem::Align(FindWord(kAlignWords, word, MenuItem::kCentre));
}

int ReadTemplateNumber(std::string_view text)
{
    // Clamped while it still has 64 bits: 5000000000 becomes 2000 and doesn't wrap in the int.
    constexpr int64_t kFarAway = 2000;
    return int(std::clamp(LStringToInt64(text), -kFarAway, kFarAway));
}

LMovieManager::MenuMode ReadMenuMode(std::string_view type)
{
    using enum LMovieManager::MenuMode;
    if (type.empty())
        return NotChosen;
    const int number = ReadTemplateNumber(type);
    return number == 2 ? NextTitle : number == 3 ? Menu : None;
}

LGuiColor ReadTemplateColor(std::string_view text)
{
    constexpr size_t kDigits = 6;
    std::string digits;
    for (const char character : text) {
        // "0xFF8000" first collects "0", drops it at the x, then collects the six digits.
        if (character == 'x' || character == 'X')
            digits.clear();
        else
            digits += character;
        if (digits.size() == kDigits)
            break;
    }
    // "FF80" becomes "FF8000".
    digits.resize(kDigits, '0');
    const auto value = [&](size_t i) {
        const char digit = digits[i];
        const bool is_letter = (digit >= 'a' && digit <= 'f') || (digit >= 'A' && digit <= 'F');
        // The bit 0x20 makes a letter small: 'F' gives 15, and the channel "80" gives 8 * 16 + 0 =
        // 128.
        return is_letter ? (digit | 0x20) - 'a' + 10 : digit - '0';
    };
    const auto channel = [&](size_t i) { return uint8_t(value(i) * 16 + value(i + 1)); };
    return {{channel(0), channel(2), channel(4)}};
}
