/*
 * Checks which language the desktop's locale settings lead to, which languages have an offer, and
 * what a wizard page with such an offer remembers once it is answered. Both tests steer the code
 * through LC_ALL, which belongs to the whole process, so they unset it again.
 */
#include "controls/language_offer_page.h"
#include "platform/ui/application.h"
#include "support/desktop.h"
#include "windows/content_view.h"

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

TEST(LanguageOffer, IsTakenOnItsPage)
{
    platform::Application::shared();
    setenv("LC_ALL", "en_US.UTF-8", 1);
    EXPECT_FALSE(LLanguageOfferPage().HasOffer());
    setenv("LC_ALL", "fr_FR.UTF-8", 1);
    // The page has to read the locale while it is constructed: LC_ALL is gone before HasOffer is
    // asked.
    LLanguageOfferPage page;
    unsetenv("LC_ALL");
    ASSERT_TRUE(page.HasOffer());

    LWizard wizard;
    wizard.AddPage(page, "Orvelle", "", 280, 100);
    // DoModal returns only when the window is closed, so the click that closes it is set up on a
    // timer beforehand.
    const auto run = [&](const LWindow& window, int32_t button) {
        const platform::Token timer = platform::timer(1, [&] {
            desktop::handleEvents();
            if (const char* const folder = std::getenv("PICTURES"))
                desktop::savePicture(*wizard.GetNativeWindow(), std::string(folder) + "/language_offer.png");
            desktop::click(*window.GetItem(button));
        });
        return wizard.DoModal(nullptr, "Orvelle");
    };
    EXPECT_TRUE(run(page, LLanguageOfferPage::kAccept));
    ASSERT_TRUE(page.Accepted());
    EXPECT_STREQ(page.Accepted()->language, "fr");
    // The same page runs again, and the wizard's own button must clear the answer of the first
    // run.
    EXPECT_TRUE(run(wizard, kCommandOK));
    EXPECT_FALSE(page.Accepted()) << "the offer was passed over";
}

} // namespace
