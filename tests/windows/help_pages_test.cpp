#include "foundation/files/file.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <regex>

namespace fs = std::filesystem;

static const fs::path kProject = fs::path(TEST_DATA) / "../..";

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
    for (const auto& source : fs::recursive_directory_iterator(kProject / "src"))
        if (source.path().extension() == ".cpp")
            CheckMatches(source, std::regex("ShowHelpPage\\([^;]*?\"([a-z_]+)\"\\)"), ".html");
}
