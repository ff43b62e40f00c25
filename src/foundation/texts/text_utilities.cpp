#include "foundation/texts/text_utilities.h"

#include "foundation/texts/encodings.h"
#include "platform/base/letters.h"

#include <algorithm>
#include <charconv>
#include <limits>

using platform::smallLetter;

namespace {

// Blanks and control characters.
std::string_view WithoutLeadingBlanks(std::string_view text)
{
    while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ')
        text.remove_prefix(1);
    return text;
}

} // namespace

int64_t LStringToInt64(std::string_view text)
{
    text = WithoutLeadingBlanks(text);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+'))
        text.remove_prefix(1);

    constexpr uint64_t kMax = std::numeric_limits<int64_t>::max();
    uint64_t magnitude = 0;
    if (std::from_chars(text.data(), text.data() + text.size(), magnitude).ec == std::errc::result_out_of_range)
        magnitude = kMax;
    const auto value = int64_t(std::min(magnitude, kMax));
    return negative ? -value : value;
}

double LStringToDouble(std::string_view text)
{
    text = WithoutLeadingBlanks(text);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

uint32_t LParseHex(std::string_view text)
{
    uint32_t value = 0;
    for (char c : text) {
        const char digit = smallLetter(c);
        if (digit >= '0' && digit <= '9')
            value = value << 4 | uint32_t(digit - '0');
        else if (digit >= 'a' && digit <= 'f')
            value = value << 4 | uint32_t(digit - 'a' + 10);
        else
            break;
    }
    return value;
}

std::string LIntToText(int32_t value, int base)
{
    if (base == 8 || base == 16)
        return LUInt64ToText(uint32_t(value), base);
    return std::to_string(value);
}

std::string LUInt64ToText(uint64_t value, int base)
{
    char buffer[24];
    const int used_base = base == 8 || base == 16 ? base : 10;
    return {buffer, std::to_chars(buffer, std::end(buffer), value, used_base).ptr};
}

std::string LStrToLower(std::string_view text)
{
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), smallLetter<char>);
    return result;
}

int LCompareNoCase(std::string_view a, std::string_view b)
{
    const size_t shared = std::min(a.size(), b.size());
    for (size_t i = 0; i < shared; i++) {
        const int difference =
            static_cast<unsigned char>(smallLetter(a[i])) - static_cast<unsigned char>(smallLetter(b[i]));
        if (difference != 0)
            return difference;
    }
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

std::string TrimSpaces(std::string_view text)
{
    const size_t first = text.find_first_not_of(' ');
    if (first == text.npos)
        return {};
    return std::string(text.substr(first, text.find_last_not_of(' ') + 1 - first));
}

std::string LEllipsizeMiddle(std::string_view text, size_t max_chars)
{
    const size_t char_count = LUTF8CharCount(text);
    if (char_count < max_chars)
        return std::string(text);
    if (max_chars <= 4)
        return std::string("...").substr(0, max_chars ? max_chars - 1 : 0);

    const size_t kept_in_front = (max_chars - 4) / 2 + max_chars % 2;
    const size_t kept_behind = max_chars - 3 - kept_in_front;
    std::string result(text.substr(0, LUTF8ByteCount(text, kept_in_front)));
    result += "...";
    result += text.substr(LUTF8ByteCount(text, char_count - kept_behind));
    return result;
}

std::string LStripMnemonic(std::string_view text)
{
    std::string result;
    for (size_t i = 0; i < text.size(); i++) {
        if (text[i] == '&' && ++i == text.size())
            break;
        result += text[i];
    }
    return result;
}

std::string LEscapeQuotesForShell(std::string_view text)
{
    constexpr std::string_view kSpecial = "$`\"\\";
    std::string result;
    for (char c : text) {
        if (kSpecial.find(c) != kSpecial.npos)
            result += '\\';
        result += c;
    }
    return result;
}

std::string LTextAsHtml(std::string_view text)
{
    std::string out;
    char line_break = 0; // the first byte of the line break that is not written yet
    bool blank_line = false;
    const auto write_line_break = [&] {
        if (line_break)
            out += blank_line ? "<p>" : "<br>";
        line_break = 0;
        blank_line = false;
    };

    for (char c : text) {
        if (c == '\r' || c == '\n') {
            if (line_break == 0) {
                line_break = c;
            } else if (line_break == c) { // the other byte only completes a pair
                if (blank_line)
                    out += "<br>";
                blank_line = true;
            }
            continue;
        }
        write_line_break();
        switch (c) {
        case '"':
            out += "&quot;";
            break;
        case '&':
            out += "&amp;";
            break;
        case '\'':
            out += "&#39;";
            break;
        case '<':
            out += "&lt;";
            break;
        case '>':
            out += "&gt;";
            break;
        default:
            out += c;
        }
    }
    write_line_break();
    return out;
}
