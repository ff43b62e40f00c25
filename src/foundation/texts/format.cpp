#include "foundation/texts/format.h"

#include "foundation/texts/text_utilities.h"
#include "foundation/texts/url_encoding.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <optional>

namespace {

// No caller prints a wider number; this keeps a damaged format from filling the memory.
constexpr int kMaxWidth = 271;

// A percent sign, what stands behind it, and the letter that ends it.
struct Conversion {
    char letter = 0;
    bool pad_with_zeros = false;
    int width = 0;
    std::optional<int> precision;
    std::string_view source; // as it stands in the format
};

// Takes the conversion at the front of text, which begins with a percent sign.
Conversion TakeConversion(std::string_view& text)
{
    Conversion result;
    size_t position = 1;
    for (; position < text.size() && std::strchr(".0123456789Llz", text[position]); position++) {
        const char modifier = text[position];
        if (modifier == '.') {
            result.precision = 0;
        } else if (modifier == '0' && result.width == 0 && !result.precision) {
            result.pad_with_zeros = true;
        } else if (modifier >= '0' && modifier <= '9') {
            int& number = result.precision ? *result.precision : result.width;
            number = std::min(number * 10 + modifier - '0', kMaxWidth);
        }
    }
    if (position < text.size())
        result.letter = text[position++];
    result.source = text.substr(0, position);
    text.remove_prefix(position);
    return result;
}

void AppendPadded(std::string& out, const Conversion& conversion, std::string_view sign, std::string_view digits)
{
    const size_t length = sign.size() + digits.size();
    const size_t padding = std::max<size_t>(conversion.width, length) - length;
    if (!conversion.pad_with_zeros)
        out.append(padding, ' ');
    out += sign;
    if (conversion.pad_with_zeros)
        out.append(padding, '0');
    out += digits;
}

void AppendInteger(std::string& out, Conversion conversion, bool negative, uint64_t magnitude)
{
    const char letter = conversion.letter;
    const int base = letter == 'o' ? 8 : letter == 'x' || letter == 'X' ? 16 : 10;
    char buffer[24];
    std::string digits(buffer, std::to_chars(buffer, std::end(buffer), magnitude, base).ptr);
    if (letter == 'X')
        std::transform(digits.begin(), digits.end(), digits.begin(), [](char c) { return c >= 'a' ? c - 32 : c; });
    if (conversion.precision) {
        conversion.pad_with_zeros = false;
        if (digits.size() < size_t(*conversion.precision))
            digits.insert(0, *conversion.precision - digits.size(), '0');
    }
    AppendPadded(out, conversion, negative ? "-" : "", digits);
}

void AppendFloat(std::string& out, const Conversion& conversion, double number)
{
    const auto form = conversion.letter == 'e'   ? std::chars_format::scientific
                      : conversion.letter == 'g' ? std::chars_format::general
                                                 : std::chars_format::fixed;
    char buffer[320 + kMaxWidth]; // the largest number has 309 digits before the point
    const char* end = std::to_chars(buffer, std::end(buffer), number, form, conversion.precision.value_or(6)).ptr;
    const size_t sign = buffer[0] == '-';
    AppendPadded(out, conversion, {buffer, sign}, {buffer + sign, end});
}

void AppendText(std::string& out, char letter, std::string_view text)
{
    if (letter == 'H')
        out += LTextAsHtml(text);
    else if (letter == 'U')
        out += LUrlEncode(text);
    else
        out += text;
}

// A number whose type does not match is converted, as an assignment would do it.
void AppendArgument(std::string& out, Conversion conversion, const LFormatArgument& argument)
{
    const auto& value = argument.Value();
    if (const auto* text = std::get_if<std::string_view>(&value))
        return AppendText(out, conversion.letter, *text);

    const auto* real = std::get_if<double>(&value);
    const auto* integer = std::get_if<int64_t>(&value);
    const uint64_t bits = real ? 0 : integer ? uint64_t(*integer) : std::get<uint64_t>(value);

    if (std::strchr("efg", conversion.letter))
        return AppendFloat(out, conversion, real ? *real : integer ? double(*integer) : double(bits));
    if (real) {
        conversion.precision = 0;
        return AppendFloat(out, conversion, std::trunc(*real));
    }
    if (conversion.letter == 'c') {
        if (bits)
            out += char(bits);
        return;
    }
    if (std::strchr("uxXo", conversion.letter)) {
        const uint64_t mask = argument.Size() == 8 ? ~0ull : (1ull << argument.Size() * 8) - 1;
        return AppendInteger(out, conversion, false, bits & mask);
    }
    const bool negative = integer && *integer < 0;
    AppendInteger(out, conversion, negative, negative ? 0 - bits : bits);
}

} // namespace

void LAppendFormatted(std::string& out, std::string_view format, std::span<const LFormatArgument> arguments)
{
    size_t next_argument = 0;
    while (!format.empty()) {
        const size_t plain = std::min(format.find('%'), format.size());
        out += format.substr(0, plain);
        format.remove_prefix(plain);
        if (format.empty())
            break;

        const Conversion conversion = TakeConversion(format);
        if (conversion.letter == 0)
            break;
        if (conversion.letter == '%') {
            out += '%';
        } else if (!std::strchr("sHUdiuxXocefg", conversion.letter)) {
            // An unknown conversion stands for one argument, too; the text shows the mistake.
            out += conversion.source;
            next_argument++;
        } else if (next_argument < arguments.size()) {
            AppendArgument(out, conversion, arguments[next_argument++]);
        }
    }
}
