/*
 * Checks the small text helpers: reading and writing numbers, shortening, trimming, escaping for
 * HTML and the shell, splitting into tokens, and URL encoding. Most tests feed one function with
 * edge cases and compare exact results. The shell and URL tests go there and back, so that an
 * encoder is judged by what its reader makes of the output.
 */
#include "foundation/texts/text_utilities.h"
#include "foundation/texts/tokens.h"
#include "foundation/texts/url_encoding.h"
#include "support/command.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(TextUtilities, ReadsNumbers)
{
    // Reading stops at the first character that doesn't fit, and only one sign is taken, so "+-5"
    // is 0. Numbers out of range stop at the limit, which below zero is -INT64_MAX, not INT64_MIN.
    const struct {
        const char* text;
        int64_t number;
    } cases[] = {
        {" \t 42x", 42},
        {"+7", 7},
        {"-12", -12},
        {"", 0},
        {"x", 0},
        {"+-5", 0},
        {"9223372036854775807", INT64_MAX},
        {"9223372036854775808", INT64_MAX},
        {"99999999999999999999999", INT64_MAX},
        {"-9223372036854775809", -INT64_MAX},
    };
    for (const auto& c : cases)
        EXPECT_EQ(LStringToInt64(c.text), c.number) << c.text;

    EXPECT_EQ(LParseHex("1fG"), 0x1Fu);
    // Nine digits are one too many for 32 bits: the leading 1 is pushed out.
    EXPECT_EQ(LParseHex("123456789"), 0x23456789u);
    EXPECT_EQ(LParseHex(""), 0u);
}

TEST(TextUtilities, WritesNumbers)
{
    EXPECT_EQ(LIntToText(-1), "-1");
    // Base 16 shows the 32 bits of a negative number without a sign. Base 7 isn't supported and
    // falls back to decimal.
    EXPECT_EQ(LIntToText(-1, 16), "ffffffff");
    EXPECT_EQ(LIntToText(8, 8), "10");
    EXPECT_EQ(LIntToText(8, 7), "8");
    EXPECT_EQ(LUInt64ToText(~0ull), "18446744073709551615");
}

TEST(TextUtilities, ShortensAndTrims)
{
    // The three dots count towards the limit: 10 leaves seven characters, three in front and four
    // behind.
    EXPECT_EQ(LEllipsizeMiddle("abcdefghijkl", 10), "abc...ijkl");
    EXPECT_EQ(LEllipsizeMiddle("abcdefghijkl", 11), "abcd...ijkl");
    EXPECT_EQ(LEllipsizeMiddle("\xC3\xA4\xC3\xB6\xC3\xBC\xC3\xA4\xC3\xB6\xC3\xBC", 6), "\xC3\xA4...\xC3\xB6\xC3\xBC");
    EXPECT_EQ(LEllipsizeMiddle("abcdefghijkl", 3), "..");
    EXPECT_EQ(LEllipsizeMiddle("abc", 10), "abc");

    // Only blanks are trimmed, so the tab stays once the blank behind it is gone.
    EXPECT_EQ(TrimSpaces("  a b\t "), "a b\t");
    EXPECT_EQ(TrimSpaces("   "), "");
    EXPECT_EQ(LStripMnemonic("&Open && go&"), "Open & go");
    EXPECT_EQ(LStrToLower("AZ\xC3\x84"), "az\xC3\x84");
    EXPECT_EQ(LCompareNoCase("abC", "ABc"), 0);
    EXPECT_LT(LCompareNoCase("ab", "ABC"), 0);
    // Bytes compare as unsigned: C3 is 195 and comes after z, which is 122.
    EXPECT_GT(LCompareNoCase("\xC3", "z"), 0);
}

TEST(TextUtilities, WritesLineBreaksAsHtml)
{
    // The last two line breaks of a run become <p> and those before them <br>, so three in a row
    // give <br><p>. CR and LF together count as one break.
    const struct {
        const char *text, *html;
    } cases[] = {
        {"a\nb", "a<br>b"},
        {"a\r\nb", "a<br>b"},
        {"a\r\n\r\nb", "a<p>b"},
        {"a\n\n\nb", "a<br><p>b"},
        {"a\n\n\nb\nc", "a<br><p>b<br>c"},
        {"\"x\"\n", "&quot;x&quot;<br>"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(LTextAsHtml(c.text), c.html);
}

TEST(TextUtilities, EscapesWhatTheShellWouldTake)
{
    const std::string text = "a \"b\" $HOME `ls` \\$(ls) \\";
    // The shell removes the escapes inside the double quotes, and printf %s adds no line end, so
    // the output must equal the text.
    EXPECT_EQ(OutputOf("printf %s \"" + LEscapeQuotesForShell(text) + "\""), text);
}

TEST(Tokens, TakesWordsOneByOne)
{
    std::string_view text = "one\t two";
    EXPECT_EQ(LTakeToken(text), "one");
    EXPECT_EQ(LTakeToken(text), "two");
    EXPECT_EQ(LTakeToken(text), "");

    text = "key: value";
    EXPECT_TRUE(LAdvancePast(text, ": "));
    EXPECT_EQ(text, "value");
    // When the separator isn't found, the rest of the text is used up as well.
    EXPECT_FALSE(LAdvancePast(text, ": "));
    EXPECT_EQ(text, "");
}

TEST(Tokens, SplitsCommaSeparatedValues)
{
    // Blanks around a plain value are trimmed. Inside quotes commas count as text and a doubled
    // quote stands for one; what follows the closing quote is dropped up to the next comma.
    EXPECT_THAT(LSplitCsvLine(" a ,, \"b, \"\"c\"\"\" dropped, d "), ElementsAre("a", "", "b, \"c\"", "d"));
    EXPECT_THAT(LSplitCsvLine("\"open"), ElementsAre("open"));
    EXPECT_THAT(LSplitCsvLine("\"open\"\""), ElementsAre("open\""));
    EXPECT_THAT(LSplitCsvLine("  "), ElementsAre());
}

TEST(Tokens, SplitsACommandLine)
{
    // A backslash keeps a blank inside a word but stays in place before other letters such as n. A
    // closing quote ends the word, so e stands alone, and an empty pair of quotes gives an empty
    // argument.
    EXPECT_THAT(
        LSplitCommandLine("  /a\\ b -x\\n  \"c  d\"e \"\" f"), ElementsAre("/a b", "-x\\n", "c  d", "e", "", "f"));
    EXPECT_THAT(LSplitCommandLine(""), ElementsAre());
}

TEST(UrlEncoding, DecodesWhatItEncodes)
{
    std::string every_byte;
    for (int byte = 1; byte < 256; byte++)
        every_byte += char(byte);
    EXPECT_EQ(LUrlDecode(LUrlEncode(every_byte)), every_byte);

    EXPECT_EQ(LUrlDecode("a%2Bb+c"), "a+b c");
    EXPECT_EQ(LUrlDecode("ab%4"), "ab");
    // An encoded zero byte vanishes, and a digit that isn't hexadecimal counts as zero, so %g1
    // gives 1.
    EXPECT_EQ(LUrlDecode("%00x%g1"), "x\x01");
}

TEST(UrlEncoding, ReadsQueries)
{
    // A repeated name keeps all its values in their order, and GetValue gives the first. An entry
    // without a name is lost, while a name without a value stays with an empty one.
    const LQueryMap map = LParseQueryString("b=2%263&&a=1&b=&=lost&c");
    EXPECT_EQ(LMakeQueryString(map), "a=1&b=2&3&b=&c=");
    EXPECT_EQ(map.GetValue("b", "none"), "2&3");
    EXPECT_EQ(map.GetValue("d", "none"), "none");
}
