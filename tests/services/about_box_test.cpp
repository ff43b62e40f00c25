/*
 * Opens the about box over a test window and reads its items back by number. One test stores a
 * distributor in the shared settings and follows the link; the other compares the tabs before and
 * after a component notice is registered. ORVELLE_HOME points to a fresh temporary folder during
 * each test.
 */
#include "foundation/component_notices.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/shared_settings.h"
#include "services/about_box.h"
#include "support/desktop.h"
#include "support/fake_program.h"
#include "support/temporary_folder.h"
#include "windows/content_view.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

constexpr int32_t kDistributor = 104, kWebPage = 107, kTabs = 108, kText = 110;

class AboutBox : public testing::Test {
protected:
    void SetUp() override
    {
        setenv("ORVELLE_HOME", m_home.Path().c_str(), 1);
        m_owner.Open();
    }
    void TearDown() override { unsetenv("ORVELLE_HOME"); }

    TestWindow m_owner;
    LAboutBox m_about;

private:
    TemporaryFolder m_home;
};

TEST_F(AboutBox, OpensThePageOfWhoeverDistributesIt)
{
    struct Case {
        const char* stored;
        const char* opened; // null: there is no link
    };
    setenv("DISPLAY", ":0", 1);
    for (const Case& c : {Case{"", nullptr}, {"example.org/disc", "http://example.org/disc"},
             {"http://example.org", "http://example.org"}, {"https://example.org", "https://example.org"}}) {
        SCOPED_TRACE(c.stored);
        FakeProgram browser("xdg-open");
        LSharedSettings::SetString("Distributor", "Name", "Example");
        LSharedSettings::SetString("Distributor", "URL", c.stored);
        m_about.Open(m_owner.ContentView());
        EXPECT_EQ(m_about.GetItemText(kDistributor), "Distributed by Example");
        platform::View* const link = m_about.GetItem(kWebPage);
        // ASSERT rather than EXPECT: past this line a link implies that c.opened isn't null, which
        // the string built from it needs.
        ASSERT_EQ(link != nullptr, c.opened != nullptr);
        if (link) {
            desktop::click(*link);
            EXPECT_EQ(browser.NextArguments(), std::vector<std::string>{c.opened});
        }
        m_about.Close();
    }
    unsetenv("DISPLAY");
}

TEST_F(AboutBox, ShowsCreditsOnlyWhereThereAreAny)
{
    m_about.Open(m_owner.ContentView());
    EXPECT_EQ(m_about.TabGetCount(kTabs), 2);
    m_about.Close();

    LRegisterComponentNotice("The free library", "Its maker");
    m_about.Open(m_owner.ContentView());
    // Tab 1 now names the component and tab 2 its maker.
    m_about.TabSelect(kTabs, 1);
    EXPECT_THAT(m_about.GetItemText(kText), HasSubstr("The free library"));
    m_about.TabSelect(kTabs, 2);
    EXPECT_EQ(m_about.GetItemText(kText), "Its maker");
}

} // namespace
