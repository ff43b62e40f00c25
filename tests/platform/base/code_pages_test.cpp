/*
 * Converts a few bytes to UTF-8 with iconv, under the name that codePageName gives for a Windows
 * code page, so that a wrong character set shows in the text.
 */
#include "platform/base/code_pages.h"

#include <gtest/gtest.h>
#include <iconv.h>

// The same text in different code pages, as Python's codecs write it.
TEST(CodePages, AreTheCharacterSetsThatWindowsMeans)
{
    struct Case {
        int code_page;
        std::string bytes;
        std::string text;
    };
    // 0xA4 tells related sets apart: it is € in 28605 but ¤ in Latin-1, and є in 21866 but a line
    // drawing in KOI8-R.
    for (const Case& c : std::vector<Case>{
             {437, "\x81", "ü"},
             {932, "\x83\x65", "テ"},
             {1252, "\x80\xfc", "€ü"},
             {10000, "\x9f", "ü"},
             {20127, "u", "u"},
             {20866, "\xc1", "а"},
             {21866, "\xa4", "є"},
             {28592, "\xe8", "č"},
             {28605, "\xa4", "€"},
             {51932, "\xa5\xc6", "テ"},
             {65001, "ü", "ü"},
         }) {
        SCOPED_TRACE(c.code_page);
        const iconv_t converter = iconv_open("UTF-8", platform::codePageName(c.code_page).c_str());
        ASSERT_NE(converter, iconv_t(-1));
        char out[16];
        char* in = const_cast<char*>(c.bytes.data());
        char* end = out;
        size_t in_left = c.bytes.size();
        size_t out_left = sizeof out;
        // 0 means that no character had to be replaced; end then marks where the text stops.
        EXPECT_EQ(iconv(converter, &in, &in_left, &end, &out_left), 0u);
        EXPECT_EQ(std::string(out, end), c.text);
        iconv_close(converter);
    }
    EXPECT_EQ(platform::codePageName(99999), "");
}
