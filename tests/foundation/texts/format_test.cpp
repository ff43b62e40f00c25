/*
 * Checks the formatter and the string types that build on it. Numbers are compared with snprintf
 * over many formats and limits. Texts, escapes and unknown directives have expected results of
 * their own, since the formatter goes beyond printf there. The remaining tests look at what
 * happens when a text is its own source or when the room runs out.
 */
#include "foundation/texts/long_string.h"
#include "foundation/texts/short_string.h"
#include "foundation/texts/text_buffer.h"
#include "foundation/texts/text_utilities.h"
#include "support/comma_locale.h"

#include <cfloat>
#include <climits>
#include <cstdio>
#include <gtest/gtest.h>

namespace {

template<class Number>
void ExpectAsPrintf(const char* format, Number number)
{
    // The longest result is DBL_MAX with %.16f: 309 digits, the point and 16 decimals, well within
    // this room.
    char expected[512];
    std::snprintf(expected, sizeof expected, format, number);
    EXPECT_EQ(LFormat(format, number), expected) << format;
}

} // namespace

TEST(Format, PrintsNumbersAsTheStandardLibrary)
{
    for (const char* format : {"%d", "%5d", "%05d", "%.4d", "%7.3d", "%07.3d", "%i", "%u", "%x", "%04X", "%o"}) {
        for (int number : {0, 7, -7, 12345, INT32_MAX, INT32_MIN})
            ExpectAsPrintf(format, number);
    }
    for (const char* format : {"%lld", "%.2lld", "%llu", "%llx", "%zu"}) {
        for (long long number : {0ll, -1ll, LLONG_MAX, LLONG_MIN})
            ExpectAsPrintf(format, number);
    }
    for (const char* format : {"%f", "%5.2f", "%08.3f", "%.0f", "%3.0f", "%.16f", "%lf", "%e", "%.3e", "%g", "%4g"}) {
        for (double number : {0.0, 3.14159, -2.5, 1e-7, 123456789.0, DBL_MAX})
            ExpectAsPrintf(format, number);
    }
}

TEST(Format, InsertsTexts)
{
    // The argument's own type counts, not the letter: %s takes the number 42, and %d cuts 2.9 to
    // 2. An unknown directive is printed as it stands but still uses up its argument, so the %s
    // after %n gets the second one. A missing argument gives an empty text.
    const struct {
        std::string result, expected;
    } cases[] = {
        {LFormat("%s burns %s", "Orvelle", std::string("discs")), "Orvelle burns discs"},
        {LFormat("[%s]", static_cast<const char*>(nullptr)), "[]"},
        {LFormat("100%% of %s%c", LStringShortTemplate<char>("x"), 'y'), "100% of xy"},
        {LFormat("%U", "a b/\xC3\xBC"), "a%20b%2F%C3%BC"},
        {LFormat("%H", "<'&\r\n"), "&lt;&#39;&amp;<br>"},
        {LFormat("%s", 42), "42"},
        {LFormat("at the end %"), "at the end "},
        {LFormat("%d", 2.9), "2"},
        {LFormat("%.1f", 3), "3.0"},
        // What it doesn't know, it shows; %n above all never writes into memory.
        {LFormat("%n %s", 1, "after"), "%n after"},
        {LFormat("%-5d|%s", 1, "after"), "%-5d|after"},
        {LFormat("%s %s", "only one"), "only one "},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.result, c.expected);
}

TEST(Format, AppendsATextToItself)
{
    LStringLongTemplate<char> text = std::string(300, 'x');
    // The text is both source and target. Growing from 300 to 600 characters may move its storage,
    // so the source must stay readable until it is copied.
    text.AppendFormat("%s", text);
    EXPECT_EQ(text, std::string(600, 'x'));
}

TEST(Format, WritesAndReadsPointsInACommaLanguage)
{
    CommaLocale language;
    if (!language.IsSet())
        GTEST_SKIP() << "this system has no language with a decimal comma";
    EXPECT_EQ(LFormat("%.2f", 3.14159), "3.14");
    // Leading blanks and a plus sign are skipped, and reading ends at the unit.
    EXPECT_EQ(LStringToDouble(" +2.5 dB"), 2.5);
}

TEST(ShortString, CutsBetweenCharactersAndLeavesNothingBehind)
{
    LStringShortTemplate<char> text(std::string(300, 'x'));
    EXPECT_EQ(text.size(), 259u);

    // These are 260 bytes, one more than fits. The two-byte letter goes as a whole, which leaves
    // 258.
    text = std::string(258, 'x') + "\xC3\xBC";
    EXPECT_EQ(text, std::string(258, 'x'));

    // The source lies inside the target. After the move, the bytes behind the new end must be zero
    // up to the end of the storage, with nothing left of the longer text.
    text.Assign(std::string_view(text).substr(250));
    EXPECT_EQ(text, "xxxxxxxx");
    EXPECT_EQ(std::string(text.c_str() + 8, 252), std::string(252, '\0'));
}

TEST(TextBuffer, DropsAllFromWhatHasNoRoom)
{
    LTextBuffer buffer(16);
    LBufferFormat(buffer, "?a=%U", "b c");
    LBufferAppendHtml(buffer, "<");
    EXPECT_EQ(buffer.Text(), "?a=b%20c&lt;");
    // Twelve bytes are in use and "12" makes 14. The euro sign needs three more than the 16 allow,
    // so it is dropped. The 3 and the 4 would fit but are dropped too, as otherwise the text would
    // have a hole.
    LBufferFormat(buffer, "%d\xE2\x82\xAC%d", 12, 3);
    buffer.Append("4");
    EXPECT_EQ(buffer.Text(), "?a=b%20c&lt;12");

    char field[6] = "?????";
    // The size includes the closing zero, so four bytes are left for text. The result counts the
    // bytes written, and those behind the zero stay as they were.
    EXPECT_EQ(LSnprintf(field, 5, "%d\xE2\x82\xAC", 12), 2u);
    EXPECT_EQ(std::string(field, 6), std::string("12\0??\0", 6));
    EXPECT_EQ(LSnprintf(field, 1, "%d", 7), 0u);
    EXPECT_STREQ(field, "");
}
