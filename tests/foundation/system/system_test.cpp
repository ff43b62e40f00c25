#include "foundation/system/open_url.h"
#include "foundation/system/system_info.h"

#include "support/fake_program.h"
#include "support/other_user.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(System, OpensAddressesAndFiles)
{
    setenv("DISPLAY", ":none", 1);
    FakeProgram opener("xdg-open");
    struct Case {
        const char* text;
        const char* opened;
    };
    for (const Case& c : {
             Case{"127.0.0.1/a", "http://127.0.0.1/a"},
             {"https://host/a b?c=%20\"\xC3\xBC", "https://host/a%20b?c=%20%22%C3%BC"},
             {"file:///home/a b", "/home/a b"},
             {"/home/a b", "/home/a b"},
             {"--help", "http://--help"},
             {"mailto:someone@host", "mailto:someone@host"},
         }) {
        LOpenURL(c.text);
        EXPECT_THAT(opener.NextArguments(), ElementsAre(c.opened));
    }
    unsetenv("DISPLAY");
}

TEST(System, ShowsTheFirstFileOfAFolder)
{
    setenv("DISPLAY", ":none", 1);
    FakeProgram bus("dbus-send");
    const TemporaryFolder folder;
    const auto shown = [&](const std::string& path) {
        LShowInFileManager(path);
        const std::vector<std::string> call = bus.NextArguments();
        return call.size() > 6 ? call[6].substr(std::string("array:string:file://").size()) : "";
    };
    std::filesystem::create_directory(folder / "a");
    std::filesystem::create_symlink("c", folder / "b");
    EXPECT_EQ(shown(folder.Path()), folder.Path());
    std::ofstream(folder / "d");
    std::ofstream(folder / "c");
    EXPECT_EQ(shown(folder.Path()), folder / "c");
    EXPECT_EQ(shown(folder / "d"), folder / "d");
    unsetenv("DISPLAY");
}

TEST(System, APrivilegedCommandThatFailsIsAFailure)
{
    struct Case {
        int exit_status;
        LTaskResult result;
    };
    for (const Case& c : {Case{0, LTaskResult::Done}, {1, LTaskResult::Failed}, {126, LTaskResult::Cancelled},
             {127, LTaskResult::Failed}}) {
        SCOPED_TRACE(c.exit_status);
        FakeProgram asker("pkexec", c.exit_status);
        LNullTaskProgress progress;
        LTaskResult result;
        RunAsOtherUser([&] { result = LRunPrivilegedCommand(progress, {"true"}); });
        EXPECT_EQ(result, c.result);
    }
}
