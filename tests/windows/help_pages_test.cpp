/*
 * Checks that the help pages named in links and in the sources exist, and that a page which can't
 * be opened is at least named to the user. The first test only searches texts with regular
 * expressions. The second runs a real window with a fake opener and reads the message box.
 */
#include "dialogs/during_modal.h"
#include "foundation/files/file.h"

#include "foundation/system/open_url.h"
#include "platform/base/folders.h"
#include "support/fake_program.h"
#include "windows/help.h"
#include "windows/test_window.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <regex>

namespace fs = std::filesystem;

static const fs::path kProject = fs::path(TEST_DATA) / "../..";

// The first group of the expression must capture the page's name. With the extension added it must
// be a file in the help folder, so links to other places or to anchors would fail.
static void CheckMatches(const fs::path& file, const std::regex& link, const std::string& extension)
{
    std::string text;
    ASSERT_TRUE(LReadFileBytes(file, text));
    for (std::sregex_iterator match(text.begin(), text.end(), link), end; match != end; ++match)
        EXPECT_TRUE(fs::exists(kProject / "resources/help" / ((*match)[1].str() + extension)))
            << file.filename() << ": " << (*match)[1];
}

TEST(HelpPages, AreThereForEveryButtonAndLink)
{
    for (const auto& page : fs::directory_iterator(kProject / "resources/help"))
        if (page.path().extension() == ".html")
            CheckMatches(page, std::regex("href=\"([^\"]+)\""), "");
    // Finds names written as a literal last argument: ShowHelpPage(view, "index") asks for
    // index.html. Excluding semicolons keeps a match within one statement.
    for (const auto& source : fs::recursive_directory_iterator(kProject / "src"))
        if (source.path().extension() == ".cpp")
            CheckMatches(source, std::regex("ShowHelpPage\\([^;]*?\"([a-z_]+)\"\\)"), ".html");
}

TEST(HelpPages, AreNamedWhereThereIsNoBrowser)
{
    setenv("DISPLAY", ":none", 1);
    LSetOpeningFailed(LTellOpeningFailed);
    TestWindow window;
    window.Open();
    for (const bool has_opener : {true, false}) { // without one, the desktop answers at once
        SCOPED_TRACE(has_opener);
        const FakeProgram opener(has_opener ? "xdg-open" : "other", 3);
        if (!has_opener)
            unsetenv("DISPLAY");
        std::string text;
        // Set up before the page is asked for, because the box may open during that very call.
        // Pressing OK ends it.
        WhenModal([&text](platform::Window& box) {
            text = LGetWindowOfView(box.contentView())->GetItemText(102);
            Press(box, "OK");
        });
        ShowHelpPage(window.ContentView(), "index");
        // With an opener the failure comes only later, through the event loop. If no event comes
        // in time, the text stays empty and the check below fails.
        while (text.empty() && platform::runOnce(10'000)) {
        }
        EXPECT_NE(text.find(platform::resourceFolder() + "/help/index.html"), text.npos) << text;
    }
    LSetOpeningFailed({});
}
