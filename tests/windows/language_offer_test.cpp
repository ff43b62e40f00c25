#include "windows/language_offer.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

TEST(LanguageOffer, IsThatOfTheDesktop)
{
    for (const auto& [locale, language] : {std::pair("de_AT.UTF-8", "de"), std::pair("sr@latin", "sr"),
             std::pair("C.UTF-8", "en"), std::pair("POSIX", "en"), std::pair("ja", "ja")}) {
        setenv("LC_ALL", locale, 1);
        EXPECT_EQ(LGetDesktopLanguage(), language);
    }
    unsetenv("LC_ALL");

    ASSERT_TRUE(LFindLanguageOffer("de"));
    EXPECT_STREQ(LFindLanguageOffer("DE")->button, "Auf Deutsch (V 11.06) herunterladen und installieren");
    EXPECT_STREQ(LFindLanguageOffer("ja")->version, "11.07");
    for (const char* language : {"en", "ru", "pt", "zh", "sv", "xx", ""})
        EXPECT_FALSE(LFindLanguageOffer(language)) << language;
}

} // namespace
