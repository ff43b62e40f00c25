#include "services/web_queries.h"

#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "services/command_usage.h"
#include "services/consent.h"
#include "services/usage.h"
#include "services/web_pages.h"

#include <ctime>
#include <gmock/gmock.h>

using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

constexpr const char* kProgramAlone = "?software=Orvelle&appname=Orvelle&version=12.02LINUX&appbits=64&base=burn&"
                                      "domain=tavrin&buyoffer=burn&plus=Plus&pclass=free";

class WebQueries : public testing::Test {
protected:
    WebQueries()
    {
        LServiceHosts().webSite = "example.org";
        LServiceHosts().helpSite = "help.example.org";
    }
    ~WebQueries() override { LServiceHosts() = m_hosts; }

    static std::string All()
    {
        std::string address;
        AppendProductQuery(address);
        AppendUsageQuery(address);
        AppendDaysRunsQuery(address, 3);
        AppendInstallerSVarQuery(address);
        AppendOsClassQuery(address);
        AppendRefDataQuery(address);
        return address;
    }

private:
    const ServiceHosts m_hosts = LServiceHosts();
};

TEST_F(WebQueries, TellOfTheInstallationOnlyWithConsent)
{
    LSettings::SetStrings("Software", {{"IID", "a&b"}, {"Ref", "friend"}, {"HelpOpens", "7"}, {"RefData", "x=1"},
                                          {"InstallerSVar", "Abcd"}, {"SVar", ""}});
    LSettings::SetStrings("Settings", {{"Runs", "4"}, {"DaysUsedProgram", "2"}, {"ThanksCustom", "a b"}});
    LSettings::SetStrings("UsageStats", {{"LastFailed", "burn"}, {"LastFailedReason", "no disc"}, {"burns", "12"}});
    SetUsageChoice("disc", 3);
    LCommandUsageTable table;
    for (int i = 0; i < 300; i++)
        table.Count(0x12ABCD);
    table.Save(LCommandUsageTable::GetFilePath());

    EXPECT_EQ(All(), kProgramAlone);
    LSetConsent(true);
    EXPECT_THAT(All(), ContainsRegex("^\\" + std::string(kProgramAlone) +
                                     "&ref=friend&instby=dl&iid=a%26b&help=7&osver=[0-9]+\\.[0-9]+\\.[0-9]+"
                                     "&custom=a%20b&usage=ABCDFF&usagestats=burns\\(12\\)&usechoice=disc\\(3\\)"
                                     "&daysusedprogram=2&days=3&runs=5&instsvar=Abcd&osclass=2&ipprivclass=[ABC]?"
                                     "&refdata=x%3D1$"));
    LServiceHosts() = {};
    EXPECT_EQ(All(), kProgramAlone) << "nobody was asked where there is no server";
    LSetConsent(false);
}

TEST_F(WebQueries, ArePartOfHelpThatIsNotInstalled)
{
    EXPECT_EQ(FormatOnlineHelpUrl("index"),
        "https://help.example.org/help/en/orvelle/linux/index.html" + std::string(kProgramAlone));
    EXPECT_EQ(FormatSitePageUrl("index"), "https://example.org/index.html");
    EXPECT_EQ(FormatSitePageUrl("+index"), "") << "there is no second site";
    LServiceHosts().secondWebSite = "two.example.org";
    EXPECT_EQ(FormatSitePageUrl("+index"), "https://two.example.org/index.html");
}

TEST(Usage, CountsEachDayOnce)
{
    LSettings::SetStrings("Settings", {{"DaysUsedProgram", "5"}, {"Runs", "8"}, {"RunsSinceLastInstall", "0"}});
    LSettings::SetInt("Settings", "DayFirstRunDate", time(nullptr) - 86400);
    CountRun();
    CountRun();
    EXPECT_EQ(GetDaysUsedProgram(), 6);
    EXPECT_EQ(LSettings::GetInt("Settings", "Runs"), 10);
    EXPECT_EQ(LSettings::GetInt("Settings", "RunsSinceLastInstall"), 2);
}

} // namespace
