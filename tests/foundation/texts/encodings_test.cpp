/*
 * Checks the conversions between Unicode encodings and older character sets, with iconv as the
 * judge wherever it can be one. Whole ranges of characters go there and back. Tables of damaged
 * input then pin down how many replacement characters appear, and the last tests cover fixed
 * fields and cuts by length.
 */
#include "foundation/texts/encodings.h"

#include <gtest/gtest.h>

namespace {

std::u32string AllCharacters()
{
    std::u32string all;
    // Zero is left out, and so are the surrogates, which stand for no character of their own and
    // have no valid UTF-8 form.
    for (char32_t c = 1; c <= 0x10FFFF; c++) {
        if (c < 0xD800 || c > 0xDFFF)
            all += c;
    }
    return all;
}

template<class Unit>
std::string BytesOf(const std::basic_string<Unit>& text)
{
    // The units keep the byte order of the machine, so the comparisons with UTF-32LE and UTF-16LE
    // suppose a little-endian one.
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(Unit)};
}

} // namespace

TEST(Encodings, AgreeWithIconvOnEveryCharacter)
{
    const std::u32string all = AllCharacters();
    const std::string utf8 = LUTF32ToUTF8(all);
    // Comparing inside EXPECT_TRUE keeps a failure from printing more than a million characters.
    EXPECT_TRUE(utf8 == LIconvConvert(BytesOf(all), "UTF-8", "UTF-32LE"));
    EXPECT_TRUE(LUTF8ToUTF32(utf8) == all);

    const std::u16string utf16 = LUTF8ToUTF16(utf8);
    EXPECT_TRUE(BytesOf(utf16) == LIconvConvert(utf8, "UTF-16LE", "UTF-8"));
    EXPECT_TRUE(LUTF16ToUTF8(utf16) == utf8);
}

TEST(Encodings, AgreeWithIconvOnOldCharacterSets)
{
    for (int byte = 1; byte < 256; byte++) {
        SCOPED_TRACE(byte);
        const std::string text(1, char(byte));
        EXPECT_EQ(LLatin1ToUTF8(text), LIconvConvert(text, "UTF-8", "ISO-8859-1"));
        EXPECT_EQ(LUTF8ToLatin1(LLatin1ToUTF8(text)), text);

        const std::string known = LIconvConvert(text, "UTF-8", "WINDOWS-1252");
        // Where iconv gives nothing for a byte, as for one that Windows-1252 leaves unassigned,
        // the replacement character is expected.
        EXPECT_EQ(LWindows1252ToUTF8(text), known.empty() ? "\uFFFD" : known);
    }
}

TEST(Encodings, ReplaceWhatIsNoCharacterAndKeepTheRest)
{
    // A sequence that began well but broke off counts as one error: E2 82 before z gives one
    // replacement. Bytes that can't begin or continue a character count one by one, so ED A0 80, a
    // surrogate written as UTF-8, gives three.
    const struct {
        const char* text;
        std::u32string characters;
    } cases[] = {
        {"a\xC0\x80z", U"a\uFFFD\uFFFDz"},
        {"a\xED\xA0\x80z", U"a\uFFFD\uFFFD\uFFFDz"},
        {"a\xF5z", U"a\uFFFDz"},
        {"a\xE2\x82z", U"a\uFFFDz"}, // the beginning of a euro sign
        {"a\xF0\x9F\x92", U"a\uFFFD"},
        {"\x80", U"\uFFFD"},
    };
    for (const auto& c : cases) {
        EXPECT_TRUE(LUTF8ToUTF32(c.text) == c.characters) << LUTF32ToUTF8(c.characters);
        EXPECT_FALSE(LIsValidUTF8(c.text));
    }
    EXPECT_TRUE(LIsValidUTF8("\xF0\x9F\x92\xBF disc"));

    const char16_t lone_surrogates[] = {'a', 0xD83D, 'b', 0xDCBF, 'c', 0xD83D, 0};
    EXPECT_EQ(LUTF16ToUTF8(lone_surrogates), "a\uFFFDb\uFFFDc\uFFFD");
    EXPECT_EQ(LUTF32ToUTF8(std::u32string{'a', 0x110000, 0xD800}), "a\uFFFD\uFFFD");
    EXPECT_EQ(LUTF8ToLatin1("a\u20ACz"), "a?z");
}

TEST(Encodings, ReadCodePages)
{
    // The call returns true for a known code page even if the text has a byte without a meaning
    // there; the output is then empty. False is for an unknown page.
    const struct {
        int code_page;
        const char *text, *utf8;
    } cases[] = {
        {1252, "\x80", "\u20AC"}, {1251, "\xC4\xE8\xF1\xEA", "Диск"},
        {932, "\x83\x66\x83\x42\x83\x58\x83\x4E", "ディスク"}, {65001, "\u20AC", "\u20AC"}, {28605, "\xA4", "\u20AC"},
        {54936, "\xB5\xFA", "碟"}, {51949, "\xB5\xF0\xBD\xBA\xC5\xA9", "디스크"}, {50220, "\x1B$B%G\x1B(B", "デ"},
        {10007, "\x84\xE8\xF1\xEA", "Диск"}, {10029, "\x8A", "ä"},
        {20866, "\xE4\xC9\xD3\xCB", "Диск"}, {1255, "\xF9\xE0", "שא"}, // an accent could follow the last letter
        {1252, "a\x81", ""},                                           // not in this character set
    };
    std::string out;
    for (const auto& c : cases) {
        EXPECT_TRUE(LCodePageToUTF8(c.code_page, c.text, out)) << c.code_page;
        EXPECT_EQ(out, c.utf8) << c.code_page;
    }
    EXPECT_FALSE(LCodePageToUTF8(4711, "x", out));
    EXPECT_EQ(out, "");
}

TEST(Encodings, FillBigEndianNames)
{
    uint8_t field[8];
    // The room is counted in 16-bit units, not bytes. Two of the four units hold the name and
    // blanks fill the others, each with its zero byte first.
    LUTF16ToBigEndian(u"A\u20AC", field, 4);
    EXPECT_EQ(std::string(field, field + 8), std::string("\0A\x20\xAC\0 \0 ", 8));
    EXPECT_EQ(LUTF16ToBigEndian(u"long", field, 1), 1u);
    EXPECT_EQ(field[1], 'l');
    // The second unit still ends in AC from the first call: with room for one unit, nothing behind
    // it is touched.
    EXPECT_EQ(field[3], 0xAC);
    EXPECT_EQ(LUTF16ToBigEndian(u"B", field, 4, LNameEnd::Zero), 1u);
    // With LNameEnd::Zero one zero unit follows the name; the third unit reads as a blank.
    EXPECT_EQ(std::string(field, field + 6), std::string("\0B\0\0\0 ", 6));
}

TEST(Encodings, CountAndCutCharacters)
{
    EXPECT_EQ(LUTF8CharCount("\xF0\x9F\x92\xBF"
                             "ab"),
        3u);
    // The limit counts characters and the result counts bytes: four for the first character and
    // one for the letter a.
    EXPECT_EQ(LUTF8ByteCount("\xF0\x9F\x92\xBF"
                             "ab",
                  2),
        5u);
    EXPECT_EQ(LUTF8ByteCount("ab\xF0", 9), 3u);

    // The euro sign would end at byte 4, so a limit of 3 drops it whole.
    EXPECT_EQ(LCutUTF8("a\xE2\x82\xAC", 3), "a");
    EXPECT_EQ(LCutUTF8("a\xE2\x82\xAC", 4), "a\xE2\x82\xAC");
    EXPECT_EQ(LCutUTF8("\x80\x80\x80", 2), "");
}
