/*
 * Turns launching at login on and off through desktop entries in the autostart folder, and
 * schedules launches as systemd user units, reading the files back to see what was written. The
 * scheduling tests replace systemctl with a fake, whose exit code decides whether the units stay.
 */
#include "services/launch_at_login.h"
#include "services/scheduled_launch.h"

#include "foundation/files/file.h"
#include "platform/base/folders.h"
#include "support/command.h"
#include "support/fake_program.h"

#include <ctime>
#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

TEST(LaunchAtLogin, RespectsThePersonsNo)
{
    const std::string entry = platform::configFolder() + "/autostart/orvelle-once.desktop";
    EXPECT_FALSE(IsLaunchAtLoginEnabled());
    EXPECT_FALSE(DisableLaunchAtLogin());
    EXPECT_TRUE(EnableLaunchAtLogin());
    EXPECT_TRUE(IsLaunchAtLoginEnabled());
    // Either line, appended to the entry, is the person's refusal. From then on enabling and
    // disabling both return false, until the entry is removed.
    for (const char* no : {"Hidden=true", "X-GNOME-Autostart-enabled=false"}) {
        SCOPED_TRACE(no);
        EXPECT_TRUE(EnableLaunchAtLogin());
        OutputOf(std::string("echo '") + no + "' >> " + entry);
        EXPECT_FALSE(IsLaunchAtLoginEnabled());
        EXPECT_FALSE(EnableLaunchAtLogin());
        EXPECT_FALSE(DisableLaunchAtLogin());
        OutputOf("rm " + entry);
    }
    EXPECT_TRUE(EnableLaunchAtLogin());
    OutputOf("sed -i 's/^Exec=.*/Exec=other/' " + entry);
    EXPECT_FALSE(IsLaunchAtLoginEnabled()) << "it starts another copy";
    EXPECT_TRUE(DisableLaunchAtLogin());
}

TEST(LaunchAtLogin, LeavesAloneWhatThePersonHasChosen)
{
    // A second entry in the same folder, not written by the program: enabling and disabling
    // succeed but must leave its text as it is.
    const std::string chosen = platform::configFolder() + "/autostart/orvelle.desktop";
    const std::string text = "[Desktop Entry]\nType=Application\nName=Orvelle\nExec=orvelle -show %F\n";
    EXPECT_TRUE(EnableLaunchAtLogin()); // makes the folder
    EXPECT_TRUE(LReplaceFile(chosen, text));
    EXPECT_TRUE(EnableLaunchAtLogin());
    EXPECT_TRUE(DisableLaunchAtLogin());
    std::string left;
    LReadFileBytes(chosen, left);
    EXPECT_EQ(left, text);
    OutputOf("rm " + chosen);
}

std::string Unit(const char* kind)
{
    std::string text;
    LReadFileBytes(platform::configFolder() + "/systemd/user/orvelle-schedule-Test." + kind, text);
    return text;
}

TEST(ScheduledLaunches, AreTimersOfTheUser)
{
    const LDateTime later = LMakeTime(2099, 1, 31, 9, 5, 7);
    // Bit 0 of weekdayMask is Sunday and bit 6 Saturday, so 0b1000001 gives "Sun,Sat". A weekly
    // launch without days and a single one in the past have no next time and are refused.
    const struct {
        LaunchSchedule schedule;
        LDateTime when;
        const char* calendar; // none: false
    } cases[] = {
        {{}, later, "OnCalendar=2099-01-31 09:05:07\n"},
        {{.daily = true}, later, "OnCalendar=*-*-* 09:05:07\n"},
        {{.weekly = true, .weekdayMask = 0b1000001}, later, "OnCalendar=Sun,Sat *-*-* 09:05:07\n"},
        {{.weekly = true}, later, nullptr},
        {{}, time(nullptr) - 1, nullptr},
    };
    FakeProgram manager("systemctl");
    for (const auto& [schedule, when, calendar] : cases) {
        SCOPED_TRACE(calendar ? calendar : "never");
        EXPECT_EQ(ScheduleLaunch(schedule, "Test", "/a b$%\"/orvelle", "-survey", when), calendar != nullptr);
        EXPECT_THAT(Unit("timer"), HasSubstr(calendar ? calendar : ""));
        EXPECT_EQ(Unit("timer").empty(), !calendar);
        // In the command line % is doubled because systemd expands it, the quote becomes \x22, and
        // the colon in front stops $ from being expanded, so it stays single.
        if (calendar)
            EXPECT_THAT(Unit("service"),
                HasSubstr("ExecStart=\":/a b$%%\\x22/orvelle\" -scheduled_launch \"-survey\"\nKillMode=process\n"));
    }
}

TEST(ScheduledLaunches, LeaveNothingWithoutAManager)
{
    // With 1 as its exit code the fake refuses, and neither unit file may be left.
    FakeProgram manager("systemctl", 1);
    EXPECT_FALSE(ScheduleLaunch({}, "Test", "/orvelle", "", time(nullptr) + 60));
    EXPECT_EQ(Unit("timer") + Unit("service"), "");
}

} // namespace
