#include "foundation/texts/encodings.h"

#include "platform/base/code_pages.h"

#include <algorithm>
#include <cerrno>
#include <iconv.h>
#include <locale.h>

namespace {

constexpr char32_t kReplacement = 0xFFFD;
constexpr char32_t kNoCharacter = ~char32_t(0);

// Takes the next character off the front of text, which isn't empty. What is no valid UTF-8 gives kNoCharacter, and as
// many bytes go as could have been the beginning of a character.
char32_t TakeCharacter(std::string_view& text)
{
    const auto lead = static_cast<unsigned char>(text[0]);
    size_t length = 1;
    char32_t value = lead;
    // The second byte has narrower limits after some first ones: no overlong forms, surrogates or values too high.
    unsigned char low = 0x80;
    unsigned char high = 0xBF;
    if (lead >= 0xF0 && lead <= 0xF4) {
        length = 4;
        value = lead & 7;
        low = lead == 0xF0 ? 0x90 : low;
        high = lead == 0xF4 ? 0x8F : high;
    } else if (lead >= 0xE0 && lead < 0xF0) {
        length = 3;
        value = lead & 15;
        low = lead == 0xE0 ? 0xA0 : low;
        high = lead == 0xED ? 0x9F : high;
    } else if (lead >= 0xC2 && lead < 0xE0) {
        length = 2;
        value = lead & 31;
    } else if (lead >= 0x80) {
        value = kNoCharacter;
    }

    for (size_t i = 1; i < length; i++) {
        const auto next = static_cast<unsigned char>(i < text.size() ? text[i] : 0);
        if (next < low || next > high) {
            text.remove_prefix(i);
            return kNoCharacter;
        }
        value = value << 6 | (next & 63);
        low = 0x80;
        high = 0xBF;
    }
    text.remove_prefix(length);
    return value;
}

char32_t TakeOrReplace(std::string_view& text)
{
    const char32_t character = TakeCharacter(text);
    return character == kNoCharacter ? kReplacement : character;
}

bool IsSurrogate(char32_t value)
{
    return value >= 0xD800 && value < 0xE000;
}

void AppendUTF8(std::string& out, char32_t character)
{
    if (character > 0x10FFFF || IsSurrogate(character))
        character = kReplacement;
    if (character < 0x80) {
        out += char(character);
    } else if (character < 0x800) {
        out += {char(0xC0 | character >> 6), char(0x80 | (character & 63))};
    } else if (character < 0x10000) {
        out += {char(0xE0 | character >> 12), char(0x80 | (character >> 6 & 63)), char(0x80 | (character & 63))};
    } else {
        out += {char(0xF0 | character >> 18), char(0x80 | (character >> 12 & 63)), char(0x80 | (character >> 6 & 63)),
            char(0x80 | (character & 63))};
    }
}

// By its first byte alone, for counting; a byte inside a character counts as one of its own.
size_t LengthFromLead(char first)
{
    const auto lead = static_cast<unsigned char>(first);
    return lead < 0xC0 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF8 ? 4 : lead < 0xFC ? 5 : 6;
}

// False when some of the text couldn't be converted; out then holds what stands before it.
bool Convert(std::string_view text, const char* to, const char* from, std::string& out)
{
    const iconv_t converter = iconv_open(to, from);
    if (converter == iconv_t(-1))
        return false;

    char* in = const_cast<char*>(text.data()); // iconv only reads it
    size_t in_left = text.size();
    // Some converters hold a letter back, because an accent may follow; asked without input, they give it out.
    for (char** input : {&in, static_cast<char**>(nullptr)}) {
        bool is_full;
        do {
            char buffer[1024];
            char* position = buffer;
            size_t room = sizeof buffer;
            is_full = iconv(converter, input, &in_left, &position, &room) == size_t(-1) && errno == E2BIG;
            out.append(buffer, position);
        } while (is_full);
    }
    iconv_close(converter);
    return in_left == 0;
}

} // namespace

std::u32string LUTF8ToUTF32(std::string_view text)
{
    std::u32string out;
    while (!text.empty())
        out += TakeOrReplace(text);
    return out;
}

std::string LUTF32ToUTF8(std::u32string_view text)
{
    std::string out;
    for (char32_t character : text)
        AppendUTF8(out, character);
    return out;
}

std::u16string LUTF8ToUTF16(std::string_view text)
{
    std::u16string out;
    out.reserve(text.size());
    while (!text.empty()) {
        const char32_t character = TakeOrReplace(text);
        if (character < 0x10000) {
            out += char16_t(character);
        } else {
            out += char16_t(0xD800 + ((character - 0x10000) >> 10));
            out += char16_t(0xDC00 + (character & 0x3FF));
        }
    }
    return out;
}

std::string LUTF16ToUTF8(std::u16string_view text)
{
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        char32_t character = text[i];
        const char32_t next = i + 1 < text.size() ? text[i + 1] : 0;
        if (character >= 0xD800 && character < 0xDC00 && next >= 0xDC00 && next < 0xE000) {
            character = ((character - 0xD800) << 10) + (next - 0xDC00) + 0x10000;
            i++;
        }
        AppendUTF8(out, character); // replaces half a pair
    }
    return out;
}

std::string LLatin1ToUTF8(std::string_view text)
{
    std::string out;
    for (unsigned char c : text)
        AppendUTF8(out, c);
    return out;
}

std::string LUTF8ToLatin1(std::string_view text)
{
    std::string out;
    while (!text.empty()) {
        const char32_t character = TakeCharacter(text);
        out += character < 0x100 ? char(character) : '?';
    }
    return out;
}

std::string LWindows1252ToUTF8(std::string_view text)
{
    // 0x80 to 0x9F; the rest is the same as in ISO-8859-1.
    constexpr char16_t kSpecial[32] = {0x20AC, kReplacement, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6,
        0x2030, 0x0160, 0x2039, 0x0152, kReplacement, 0x017D, kReplacement, kReplacement, 0x2018, 0x2019, 0x201C,
        0x201D, 0x2022, 0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, kReplacement, 0x017E, 0x0178};
    std::string out;
    for (unsigned char c : text)
        AppendUTF8(out, c >= 0x80 && c < 0xA0 ? kSpecial[c - 0x80] : c);
    return out;
}

std::string LAnyToUTF8(std::string_view text)
{
    return LIsValidUTF8(text) ? std::string(text) : LWindows1252ToUTF8(text);
}

std::string LIconvConvert(std::string_view text, const char* to, const char* from)
{
    std::string out;
    Convert(text, to, from, out);
    return out;
}

std::string LUTF8ToNearestLatin1(std::string_view text)
{
    static const locale_t letters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr); // iconv finds them by the locale
    const locale_t before = letters ? uselocale(letters) : locale_t();
    const std::string out = LIconvConvert(text, "ISO-8859-1//TRANSLIT", "UTF-8");
    if (letters)
        uselocale(before);
    return out;
}

bool LCodePageToUTF8(int code_page, std::string_view text, std::string& out)
{
    out.clear();
    const std::string name = platform::codePageName(code_page);
    if (!name.empty() && !Convert(text, "UTF-8", name.c_str(), out))
        out.clear();
    return !name.empty();
}

size_t LUTF16ToBigEndian(std::u16string_view text, uint8_t* out, size_t unit_count, LNameEnd end)
{
    const auto write = [&out](char16_t unit) {
        *out++ = uint8_t(unit >> 8);
        *out++ = uint8_t(unit);
    };
    text = text.substr(0, unit_count);
    for (char16_t unit : text)
        write(unit);
    if (end == LNameEnd::Zero)
        write(0);
    else
        for (size_t i = text.size(); i < unit_count; i++)
            write(u' ');
    return text.size();
}

bool LIsValidUTF8(std::string_view text)
{
    while (!text.empty()) {
        if (TakeCharacter(text) == kNoCharacter)
            return false;
    }
    return true;
}

size_t LUTF8CharCount(std::string_view text)
{
    size_t count = 0;
    for (size_t i = 0; i < text.size(); i += LengthFromLead(text[i]))
        count++;
    return count;
}

size_t LUTF8ByteCount(std::string_view text, size_t char_count)
{
    size_t bytes = 0;
    while (char_count-- > 0 && bytes < text.size())
        bytes += LengthFromLead(text[bytes]);
    return std::min(bytes, text.size());
}

std::string_view LCutUTF8(std::string_view text, size_t byte_count)
{
    if (text.size() <= byte_count)
        return text;
    // Back over the bytes inside a character, to its first one.
    while (byte_count > 0 && (text[byte_count] & 0xC0) == 0x80)
        byte_count--;
    return text.substr(0, byte_count);
}

size_t LCopyUTF8(char* out, std::string_view text, size_t size)
{
    if (size == 0)
        return 0;
    text = LCutUTF8(text, size - 1);
    *std::copy(text.begin(), text.end(), out) = 0;
    return text.size();
}
