#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "services/suite_launcher.h"
#include "support/fake_program.h"
#include "support/temporary_folder.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/test_window.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::StartsWith;

namespace {

constexpr int32_t kTabs = 101, kSearchText = 105, kSearch = 106, kMoreSoftware = 108, kNewsletter = 110,
                  kDiscounts = 112, kFirstTitle = 300, kFirstButton = 340;

// "More Programs", in a home of its own.
class SuiteLauncher : public testing::Test {
protected:
    void SetUp() override
    {
        setenv("ORVELLE_HOME", m_home.Path().c_str(), 1);
        setenv("XDG_DATA_DIRS", m_home.Path().c_str(), 1);
        setenv("DISPLAY", ":0", 1);
        m_owner.Open();
    }
    void TearDown() override
    {
        for (const char* name : {"ORVELLE_HOME", "XDG_DATA_DIRS", "DISPLAY"})
            unsetenv(name);
        setenv("PATH", m_path.c_str(), 1);
    }

    void Run(const std::function<void(LWindow&)>& act, const std::string& tab = {})
    {
        WhenModal([&act](platform::Window& window) {
            LWindow& launcher = *LGetOwnerWindow(window.contentView());
            act(launcher);
            launcher.SendCommand(kCommandCancel);
        });
        RunSuiteLauncher(m_owner.ContentView(), tab);
    }

    void Install(const std::string& entry, const std::string& command)
    {
        std::filesystem::create_directories(m_home / "applications");
        std::ofstream(m_home / ("applications/" + entry + ".desktop"))
            << "[Desktop Entry]\nType=Application\nName=Something\nExec=" << command << "\n";
    }

    TemporaryFolder m_home;
    const std::string m_path = std::getenv("PATH");

private:
    TestWindow m_owner;
};

TEST_F(SuiteLauncher, OpensPagesOnlyWhereTheBuildHasASiteAndByAClick)
{
    Run([](LWindow& launcher) {
        for (int32_t item : {kSearchText, kSearch, kMoreSoftware, kNewsletter, kDiscounts})
            EXPECT_EQ(launcher.GetItem(item), nullptr);
    });

    LServiceHosts().webSite = "example.org";
    FakeProgram browser("xdg-open");
    Run([&browser](LWindow& launcher) {
        launcher.SetItemText(kSearchText, "  ");
        launcher.SendCommand(kSearch);
        EXPECT_FALSE(browser.WasCalled());
        launcher.SetItemText(kSearchText, " Söhne & co ");
        launcher.SendCommand(kSearch);
        EXPECT_THAT(browser.NextArguments(),
            ElementsAre("https://example.org/cgi-bin/search.exe?q=S%C3%B6hne%20%26%20co&site=example.org"));
        struct Link {
            int32_t item;
            const char* address;
        };
        for (const Link& link : {Link{kMoreSoftware, "https://example.org/software/index.html"},
                 {kNewsletter, "https://example.org/software/newsletter.html?software=Orvelle"},
                 {kDiscounts, "https://example.org/software/discounts.html?software=Orvelle"}}) {
            desktop::click(*launcher.GetItem(link.item));
            EXPECT_THAT(browser.NextArguments(), ElementsAre(StartsWith(link.address)));
        }
    });
    LServiceHosts().webSite.clear();
}

TEST_F(SuiteLauncher, StartsWhatIsInstalledAndCountsItHere)
{
    Install("audacity", "cut-sound now %F");
    LSettings::SetString("Settings", "SelectedTab", "A tab of an older version");
    FakeProgram editor("cut-sound");
    Run([&editor](LWindow& launcher) {
        EXPECT_EQ(launcher.TabGetCurrent(kTabs), 0);
        for (int time = 0; time < 2; time++) {
            desktop::click(*FindButton(launcher.ContentView(), "Run It Now"));
            EXPECT_THAT(editor.NextArguments(), ElementsAre("now"));
        }
    });
    EXPECT_EQ(LSettings::GetInt("SuiteUsage", "ar"), 2);
    EXPECT_EQ(LSettings::GetString("SuiteUsage/Links/1", "lk"), "audacity");
    EXPECT_EQ(LSettings::GetString("SuiteUsage/Links/1", "lc"), "2");
    EXPECT_EQ(LSettings::GetString("SuiteUsage/Links/2", "lk"), "");
}

TEST_F(SuiteLauncher, StartsWhatASoftwareCentreHasInstalledAndLeavesItInItsPlace)
{
    LSettings::SetString("Settings", "SelectedTab", "Video");
    std::ofstream(m_home / "xdg-mime") << "#!/bin/sh\necho centre.desktop\n";
    std::filesystem::permissions(m_home / "xdg-mime", std::filesystem::perms::owner_all);
    setenv("PATH", (m_home.Path() + ":" + m_path).c_str(), 1);
    FakeProgram editor("cut-sound"), centre("xdg-open");
    Run(
        [&](LWindow& launcher) {
            EXPECT_EQ(launcher.TabGetLabel(kTabs, launcher.TabGetCurrent(kTabs)), "Audio");
            const std::string first = launcher.GetItemText(kFirstTitle);
            EXPECT_THAT(first, StartsWith("Audacity"));
            launcher.SendCommand(kFirstButton);
            EXPECT_THAT(centre.NextArguments(), ElementsAre("apt:audacity"));
            Install("audacity", "cut-sound now %F");
            launcher.OnActivate(); // the person comes back
            EXPECT_EQ(launcher.GetItemText(kFirstTitle), first);
            EXPECT_NE(FindButton(launcher.ContentView(), "Run It Now"), nullptr);
            EXPECT_TRUE(desktop::waitUntil([&editor] { return editor.WasCalled(); }));
        },
        "Audio");
}

} // namespace
