/*
 * Encodes and decodes percent escapes, and turns query strings into a map and back. Parsing splits
 * at the raw "=" and "&" first and decodes each part afterwards, so "%26" inside a value does not
 * end it.
 */
#include "foundation/texts/url_encoding.h"

#include "foundation/texts/text_utilities.h"
#include "foundation/texts/tokens.h"

#include <algorithm>
#include <cstring>

namespace {

bool StaysAsItIs(char c)
{
    // The test for 0 is needed because strchr also finds the zero that ends its string.
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ||
           (c != 0 && std::strchr("!-._~", c));
}

bool TakeDelimiter(std::string_view& text, char delimiter)
{
    if (!text.starts_with(delimiter))
        return false;
    text.remove_prefix(1);
    return true;
}

} // namespace

std::string LUrlEncode(std::string_view text)
{
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string out;
    for (char c : text) {
        if (StaysAsItIs(c)) {
            out += c;
        } else {
            // A signed char could be negative here and give an index outside the digits. The byte
            // 0xE9 becomes "%E9".
            const auto byte = static_cast<unsigned char>(c);
            out += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
        }
    }
    return out;
}

std::string LUrlDecode(std::string_view text)
{
    std::string out;
    for (size_t i = 0; i < text.size(); i++) {
        if (text[i] == '+') {
            out += ' ';
        } else if (text[i] == '%') {
            // An escape cut short ends the decoding, and what came before it is kept: "a%4" gives
            // "a".
            if (text.size() - i < 3)
                break;
            // One by one, because a byte that is no digit counts as 0.
            const uint32_t byte = LParseHex(text.substr(i + 1, 1)) << 4 | LParseHex(text.substr(i + 2, 1));
            // "%41" gives 4 * 16 + 1 = 65, an "A"; "%00" adds nothing.
            if (byte != 0)
                out += char(byte);
            i += 2;
        } else {
            out += text[i];
        }
    }
    return out;
}

LQueryMap LParseQueryString(std::string_view text)
{
    LQueryMap map;
    while (!text.empty()) {
        std::string key = LUrlDecode(LTakeUntilAny(text, "=&"));
        TakeDelimiter(text, '=');
        // Stops at "&" alone, so "a=b=c" gives the value "b=c". A key without "=" gets an empty
        // value.
        std::string value = LUrlDecode(LTakeUntilAny(text, "&"));
        TakeDelimiter(text, '&');
        if (!key.empty())
            map.Insert(std::move(key), std::move(value));
    }
    return map;
}

std::string LMakeQueryString(const LQueryMap& map)
{
    std::string out;
    for (const auto& [key, value] : map) {
        if (!out.empty())
            out += '&';
        out += key;
        out += '=';
        out += value;
    }
    return out;
}
