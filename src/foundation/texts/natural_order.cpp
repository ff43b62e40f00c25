#include "foundation/texts/natural_order.h"

#include "platform/base/letters.h"

#include <algorithm>

static size_t CountDigits(std::string_view text)
{
    return std::min(text.find_first_not_of("0123456789"), text.size());
}

static std::string_view WithoutZeros(std::string_view digits)
{
    return digits.substr(std::min(digits.find_first_not_of('0'), digits.size()));
}

int CompareNamesNatural(std::string_view a, std::string_view b)
{
    while (!a.empty() && !b.empty()) {
        const size_t a_digits = CountDigits(a), b_digits = CountDigits(b);
        if (!a_digits || !b_digits) {
            const int difference = static_cast<unsigned char>(platform::capitalLetter(a[0])) -
                                   static_cast<unsigned char>(platform::capitalLetter(b[0]));
            if (difference)
                return difference;
            a.remove_prefix(1);
            b.remove_prefix(1);
            continue;
        }
        const std::string_view a_number = WithoutZeros(a.substr(0, a_digits));
        const std::string_view b_number = WithoutZeros(b.substr(0, b_digits));
        if (a_number.size() != b_number.size())
            return a_number.size() < b_number.size() ? -1 : 1;
        if (const int difference = a_number.compare(b_number))
            return difference;
        a.remove_prefix(a_digits);
        b.remove_prefix(b_digits);
        if (a.empty() && b.empty())
            return int(a_digits) - int(b_digits); // 007 after 7
    }
    return int(!a.empty()) - int(!b.empty());
}

void SortNaturally(std::vector<std::string>& names)
{
    std::ranges::sort(names, [](const std::string& a, const std::string& b) {
        const int order = CompareNamesNatural(a, b);
        return order ? order < 0 : a < b;
    });
}
