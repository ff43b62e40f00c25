#include "foundation/settings/settings.h"

#include "support/comma_locale.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

std::vector<std::string> ChildrenOf(std::string_view prefix)
{
    std::vector<std::string> names;
    for (auto name = LSettings::GetNextSubKeyName(prefix, ""); name; name = LSettings::GetNextSubKeyName(prefix, *name))
        names.push_back(*name);
    return names;
}

} // namespace

TEST(Settings, ReadNumbersAsFarAsTheyGo)
{
    struct Case {
        const char* stored;
        int32_t int32;
        int64_t int64;
        double number;
    };
    for (const Case& c : std::vector<Case>{
             {"12abc", 12, 12, 12},
             {"", 7, 7, 7},
             {"none", 0, 0, 0},
             {" -3.5", -3, -3, -3.5},
             {"4294967298", 2, 4294967298, 4294967298},
         }) {
        SCOPED_TRACE(c.stored);
        LSettings::SetString("Numbers", "n", c.stored);
        EXPECT_EQ(LSettings::GetInt32("Numbers", "n", 7), c.int32);
        EXPECT_EQ(LSettings::GetInt("Numbers", "n", 7), c.int64);
        EXPECT_EQ(LSettings::GetDouble("Numbers", "n", 7), c.number);
    }
    EXPECT_EQ(LSettings::GetInt32("Numbers", "missing", 7), 7);
}

TEST(Settings, MeanTheSameInEveryLanguage)
{
    const CommaLocale comma;
    if (!comma.IsSet())
        GTEST_SKIP() << "no such language here";
    LSettings::SetString("Language", "gain", "0.5");
    LSettings::SetInt("Language", "size", 1'234'567);
    EXPECT_EQ(LSettings::GetDouble("Language", "gain"), 0.5);
    EXPECT_EQ(LSettings::GetString("Language", "size"), "1234567");
}

TEST(Settings, OfADiscComeFirstUntilTheyAreForgotten)
{
    LSettings::SetString("Disc", "shape", "wide");
    LSettings::UseForDisc({{"Disc/shape", "narrow"}, {"Disc/speed", "slow"}});
    LSettings::SetString("Disc", "shape", "narrow"); // as a dialog writes it back
    EXPECT_EQ(LSettings::GetString("Disc", "shape"), "narrow");
    LSettings::DeleteValue("Disc", "speed");
    EXPECT_EQ(LSettings::FindString("Disc", "speed"), std::nullopt);
    LSettings::UseForDisc({});
    EXPECT_EQ(LSettings::GetString("Disc", "shape"), "wide");
}

TEST(Settings, GoWithTheirCompanion)
{
    LSettings::SetString("Window/", "place", "here"); // the same as in "Window"
    LSettings::SetString("Window", "__place", "there");
    EXPECT_EQ(LSettings::GetString("Window", "place", "nowhere"), "here");
    LSettings::DeleteValue("Window", "place");
    EXPECT_EQ(LSettings::GetString("Window", "place", "nowhere"), "nowhere");
    EXPECT_EQ(LSettings::FindString("Window", "__place"), std::nullopt);
}

TEST(Settings, FormATree)
{
    const LSettingsKey alpha("News/alpha/");
    alpha.SetString("Viewed", "1");
    alpha.SetString("RemindLater", "2");
    LSettingsKey("News/Beta/x/").SetString("y", "3");
    EXPECT_EQ(LSettings::GetString("News", ""), "News");
    EXPECT_EQ(LSettings::GetString("News/alpha", ""), "alpha");
    EXPECT_EQ(alpha.GetString("Viewed"), "1");

    EXPECT_THAT(ChildrenOf("news/"), ElementsAre("alpha", "Beta"));
    size_t index = 0;
    EXPECT_EQ(LSettings::EnumSubKeys(index, "News/", "alpha"), "RemindLater");
    ++index;
    EXPECT_EQ(LSettings::EnumSubKeys(index, "News/alpha"), "Viewed");
    ++index;
    EXPECT_EQ(LSettings::EnumSubKeys(index, "News/alpha"), std::nullopt);

    const LSettingsKey news("News/");
    EXPECT_TRUE(news.HasSubKey("alpha"));
    alpha.DeleteValue("Viewed");
    alpha.DeleteValue("RemindLater");
    EXPECT_FALSE(news.HasSubKey("alpha"));
    EXPECT_TRUE(LSettings::PathExists("News/alpha/"));
}

TEST(Settings, OfOtherProgramsAreApart)
{
    LSettings::SetOtherProgramString("Editor", "Software", "InstalledBy", "Orvelle");
    EXPECT_EQ(LSettings::GetOtherProgramString("editor", "Software", "InstalledBy"), "Orvelle");
    EXPECT_EQ(LSettings::GetString("Software", "InstalledBy", "nobody"), "nobody");
    LSettings::SetOtherProgramDigit("Editor", "Settings", "RelatedProgramsInstalled", 1);
    EXPECT_EQ(LSettings::GetOtherProgramString("editor", "Settings", "RelatedProgramsInstalled"), "1");
}

TEST(SVarSwitch, IsReadFromTheStoredText)
{
    struct Case {
        const char* stored;
        const char* code;
        bool is_on;
    };
    for (const Case& c : std::vector<Case>{
             {"E3rdZt5r", "Zt5f", false},
             {"E3rdZt5f", "Zt5f", true},
             {"E3rdBanneroff", "Banner", false},
             {"BanneronZt5f", "Banner", true},
         }) {
        SCOPED_TRACE(c.stored);
        LSettings::SetString("Software", "SVar", c.stored);
        EXPECT_EQ(LGetSVarSwitch(c.code), c.is_on);
        EXPECT_EQ(LSettings::GetSVar(), c.stored);
    }
}

TEST(SVarSwitch, IsDrawnOnceAndStays)
{
    int on = 0;
    for (int i = 0; i < 30; ++i) {
        LSettings::DeleteSVar();
        const bool drawn = LGetSVarSwitch("Zt5f");
        on += drawn;
        EXPECT_EQ(LSettings::GetSVar(), drawn ? "Zt5f" : "Zt5r");
        EXPECT_EQ(LGetSVarSwitch("Zt5f"), drawn);
    }
    EXPECT_GT(on, 0);
    EXPECT_LT(on, 30);
}
