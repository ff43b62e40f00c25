/*
 * Reads lists of notifications and matches them against this program and day, then takes a client
 * through its work: fetching the list from a local server, showing an entry in an info bar and
 * acting on its buttons. Fetching depends on consent and on the Runs setting. What was done with a
 * notification is kept in the settings under its id.
 */
#include "services/push_notification_client.h"

#include "controls/info_bar.h"
#include "foundation/files/file.h"
#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/dates.h"
#include "services/consent.h"
#include "support/command.h"
#include "support/desktop.h"
#include "support/fake_program.h"
#include "windows/test_window.h"

#include <ctime>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

std::string Day(int from_today)
{
    return LFormatDate(time(nullptr) + from_today * 86400);
}

TEST(PushNotifications, AreForThisProgramAndDay)
{
    const TemporaryFolder folder;
    // isRead tells whether the line gives a notification at all, matches whether it applies here.
    // 1202 lies within appmin=1202 and appmax=1202, a minimum of 1203 doesn't fit, and a date that
    // can't be read counts as no match. An unknown field such as colour is ignored unless vital
    // names it.
    const struct {
        std::string line;
        bool isRead, matches;
    } cases[] = {
        {"", true, true},
        {"os=linux&osmin=100&osmax=9900&appmin=1202&appmax=1202", true, true},
        {"os=mac", true, false},
        {"os=win", true, false},
        {"osmax=100", true, false},
        {"appmin=1203", true, false},
        {"appmax=1201", true, false},
        {"svnmin=1000000", true, false},
        {"datemin=" + Day(0) + "&datemax=" + Day(0), true, true},
        {"datemin=" + Day(1), true, false},
        {"datemax=" + Day(-1), true, false},
        {"datemax=soon", true, false},
        {"colour=red", true, true},
        {"colour=red&vital=body,colour", false, false},
        {"vital=body,colour", true, true}, // it isn't there
        {"btn1act=install&btn1label=Run&btn1data=comp%3Dx%26key%3Dgimp", true, true},
        {"btn1act=install&btn1label=Run&btn1data=key%3Dunknown", false, false},
        {"btn1act=dance&btn1label=Dance", false, false},
        {"body=", false, false},
    };
    for (const auto& [line, is_read, matches] : cases) {
        SCOPED_TRACE(line);
        // The blank line ends the list, so the entry after it must not be returned: the size is 1
        // or 0.
        LReplaceFile(folder / "list", "id=a%20b&body=Hello+you&" + line + "\r\n\r\nid=after&body=the+end\r\n");
        const std::vector<LPushNotificationData> read = LReadPushNotifications(folder / "list");
        ASSERT_EQ(read.size(), size_t(is_read));
        if (is_read) {
            EXPECT_EQ(read[0].body, "Hello you");
            EXPECT_EQ(read[0].Matches(), matches);
        }
    }
}

TEST(PushNotifications, ComeOnlyWithConsent)
{
    SecureServer server;
    // One entry is out of date, one points to a local file and one to a web page; the last two
    // come up in this order, the first not at all.
    server.Put("components/notifications/orvelle.txt", "id=old&datemax=2020-01-31&body=Old\nid=file&body=Look&btn1act="
                                                       "webpage&btn1label=See&btn1data=file:///etc/passwd\n"
                                                       "id=page&body=Look&btn1act=webpage&btn1label=See&btn1data=https:"
                                                       "//example.org/a&btn2act=later&btn2label=Later\n");
    LServiceHosts().componentServer = server.Address();
    TestWindow window;
    window.Open();
    LInfoBar bar;
    bar.Create(window);
    LPushNotificationClient client;
    const auto start = [&] {
        client.Stop();
        client.Start(window, bar, 0);
        return desktop::waitUntil([&] { return bar.IsShown(); });
    };
    const auto press = [&](int32_t command) {
        bar.Hide();
        EXPECT_TRUE(client.OnCommand(command));
    };

    // Nothing may be fetched in three cases: without consent, with Runs at 1, and when consent is
    // withdrawn before the delay of 200 has passed. The sleep outlasts that delay before the
    // requests are read.
    LSettings::SetInt("Settings", "Runs", 5);
    client.Start(window, bar, 0);
    LSetConsent(true);
    LSettings::SetInt("Settings", "Runs", 1);
    client.Start(window, bar, 0);
    LSettings::SetInt("Settings", "Runs", 2);
    client.Start(window, bar, 200);
    LSetConsent(false); // in time
    OutputOf("sleep 0.6");
    desktop::handleEvents();
    EXPECT_EQ(server.Requests(), "");

    setenv("DISPLAY", ":none", 1);
    FakeProgram browser("xdg-open");
    LSetConsent(true);
    ASSERT_TRUE(start());
    press(811);
    ASSERT_TRUE(start()) << "the next one";
    EXPECT_FALSE(browser.WasCalled()) << "no local file is opened";
    press(812); // later
    EXPECT_EQ(LSettings::GetString("PushNotifications/page", "Viewed"), "");
    // Later has put the entry off without marking it Viewed; deleting the value makes it due at
    // once.
    LSettings::DeleteValue("PushNotifications/page", "RemindLater");
    ASSERT_TRUE(start());
    press(811);
    EXPECT_THAT(browser.NextArguments(), ElementsAre("https://example.org/a"));
    EXPECT_NE(LSettings::GetString("PushNotifications/page", "Viewed"), "");
    EXPECT_EQ(server.Requests(), "GET /components/notifications/orvelle.txt HTTP/1.0\n") << "once a week";
    EXPECT_FALSE(client.OnCommand(810));
    unsetenv("DISPLAY");
    client.Stop();
    LSetConsent(false);
    LServiceHosts() = {};
}

} // namespace
