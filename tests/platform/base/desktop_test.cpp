/*
 * Puts fake programs in place of xdg-open, dbus-send and pkexec, and checks which arguments reach
 * them and what their exit status leads to. Opening returns before the program has ended, so its
 * failure comes later through a callback while the loop runs. The fixture sets DISPLAY, since
 * nothing is started without a desktop.
 */
#include "platform/base/administrator.h"
#include "platform/base/loop.h"
#include "platform/base/open_with_desktop.h"

#include "support/fake_program.h"
#include "support/other_user.h"

#include <cstdlib>
#include <fstream>
#include <gmock/gmock.h>
#include <unistd.h>

using namespace platform;
using testing::ElementsAre;

namespace {

class Desktop : public testing::Test {
protected:
    Desktop() { setenv("DISPLAY", ":none", 1); }
    ~Desktop() { unsetenv("DISPLAY"); }

    FakeProgram m_opener{"xdg-open"};
};

} // namespace

TEST_F(Desktop, OpensAddresses)
{
    EXPECT_TRUE(openWithDesktop("http://127.0.0.1/?a=1&b=`c`"));
    EXPECT_THAT(m_opener.NextArguments(), ElementsAre("http://127.0.0.1/?a=1&b=`c`"));
}

// There may be no browser, or no file manager.
TEST_F(Desktop, TellsLaterThatNothingOpens)
{
    const TemporaryFolder folder;
    int failures = 0;
    const auto failed = [&failures] { failures++; };
    const auto wait_for = [&failures](int count) {
        while (failures < count && runOnce(10'000)) {
        }
        return failures;
    };
    EXPECT_TRUE(openWithDesktop("http://127.0.0.1/", failed));
    // Made only after the first address has been handed over: that one is opened, and from here on
    // xdg-open ends with 3.
    FakeProgram finds_nothing("xdg-open", 3), bus("dbus-send", 1);
    EXPECT_TRUE(openWithDesktop("http://127.0.0.1/", failed));
    EXPECT_EQ(wait_for(1), 1);
    EXPECT_TRUE(showInFileManager(folder.Path(), failed));
    EXPECT_EQ(wait_for(2), 2);
    EXPECT_FALSE(runOnce(100)) << "the first one was opened";
}

TEST_F(Desktop, AsksTheFileManagerToSelectAFile)
{
    FakeProgram bus("dbus-send");
    const TemporaryFolder folder;
    std::ofstream(folder / "a, b.iso");
    EXPECT_TRUE(showInFileManager(folder / "a, b.iso"));
    const std::vector<std::string> call = bus.NextArguments();
    ASSERT_EQ(call.size(), 8u);
    // dbus-send splits an array at its commas, so the one in the name has to be %2C, or two files
    // would be asked for.
    EXPECT_EQ(call[6], "array:string:file://" + folder.Path() + "/a%2C%20b.iso");
}

TEST_F(Desktop, OpensTheFolderWhereNoFileManagerAnswers)
{
    FakeProgram bus("dbus-send", 1);
    const TemporaryFolder folder;
    std::ofstream(folder / "file");
    EXPECT_TRUE(showInFileManager(folder / "file"));
    // With dbus-send failing, the folder around the file is opened instead, not the file itself.
    EXPECT_THAT(m_opener.NextArguments(), ElementsAre(folder.Path()));
    EXPECT_FALSE(showInFileManager(folder / "missing"));
}

TEST_F(Desktop, WithoutOneNothingIsStarted)
{
    unsetenv("DISPLAY");
    unsetenv("WAYLAND_DISPLAY");
    EXPECT_FALSE(openWithDesktop("http://127.0.0.1/"));
    EXPECT_FALSE(showInFileManager("/etc/passwd"));
    EXPECT_FALSE(m_opener.WasCalled());
}

TEST(Administrator, IsAskedForBeforeAProgramRuns)
{
    struct Case {
        int exitStatus;
        Ended::How how;
    };
    // 126 and 127 are pkexec's own, for a dismissed dialog and for a permission that wasn't given.
    // Others, such as 3, come from the program.
    for (const Case& c : {Case{0, Ended::ran}, {3, Ended::ran}, {126, Ended::cancelled}, {127, Ended::notStarted}}) {
        SCOPED_TRACE(c.exitStatus);
        FakeProgram asker("pkexec", c.exitStatus);
        Ended ended;
        // root needn't be asked for, so the call is made as somebody else.
        RunAsOtherUser([&] { ended = runAsAdministrator({"cp", "-r", "a b", "/opt"}); });
        EXPECT_EQ(ended.how, c.how);
        EXPECT_EQ(ended.exitStatus, c.exitStatus);
        EXPECT_THAT(
            asker.NextArguments(), ElementsAre("--disable-internal-agent", findProgram("cp"), "-r", "a b", "/opt"));
    }
}

TEST(Administrator, IsRootOrOneOfTheirGroup)
{
    const bool is_root = geteuid() == 0;
    const std::string groups = run({"id", "-Gn"}, {}, Output::capture).output;
    // The space put before the list lets sudo match as the first group too, but not at the end of
    // a word such as nosudo.
    EXPECT_EQ(isAdministrator(), is_root || (" " + groups).find(" sudo") != std::string::npos);
}
