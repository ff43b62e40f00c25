/*
 * Lets child processes crash and reads the reports that they leave, then hands reports to the
 * crash handler, answers its question and looks at what reaches the browser and the server. The
 * last test uses the same kind of child to leave a run marker behind. The deadly acts happen in
 * EndOf's child, so the test process goes on and learns the signal from the wait status.
 */
#include "foundation/files/file.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "foundation/threads/thread.h"
#include "platform/base/crash_reports.h"
#include "services/crash_reports.h"
#include "services/person.h"
#include "services/run_marker.h"
#include "support/command.h"
#include "support/fake_program.h"
#include "support/temporary_folder.h"

#include <csignal>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>

using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Fills its own stack, so the report has to come about although the failing thread has no stack
// left for a signal handler.
class Digger : public LThread {
public:
    // Waits here because Run belongs to this class: by the time the base destructor runs, the
    // override is gone.
    ~Digger() override { StopAndWait(); }

private:
    void Run() override { Dig(1'000'000); } // deeper than any stack

    int Dig(int levels)
    {
        // Each level needs these 4096 bytes, so a million levels ask for about 4 GB. The volatile
        // and the addition after the inner call keep the compiler from dropping the array or
        // turning the recursion into a loop.
        volatile char block[4096];
        block[levels % 4096] = char(levels);
        return levels > 0 ? Dig(levels - 1) + block[(levels + 1) % 4096] : 0;
    }
};

void OverflowStackOfThread()
{
    Digger digger;
    digger.Start();
    digger.Finished().Wait(kNoTimeLimit);
}

void WriteToNowhere()
{
    // The pointer itself is volatile too, so the compiler can't assume that it is null and drop
    // the write.
    volatile int* volatile nowhere = nullptr;
    *nowhere = 1;
}

// How a process ends that does this.
int EndOf(const std::function<void()>& act)
{
    const pid_t child = fork();
    if (child == 0) {
        const rlimit none = {0, 0};
        setrlimit(RLIMIT_CORE, &none);
        act();
        // _exit skips the exit handlers and buffers copied from the parent. A quiet end gives 0
        // below, a signal its number.
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
}

} // namespace

TEST(CrashReports, TellWhatHasFailedAndWhere)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizer writes the report";
#endif
    struct Case {
        int signal;
        std::function<void()> failure;
        const char* report;
    };
    for (const Case& c : {
             Case{SIGSEGV, WriteToNowhere, "Signal: 11 \\(SEGV\\) at 0x000000000000"},
             {SIGSEGV, OverflowStackOfThread, "Signal: 11 \\(SEGV\\) at 0x[0-9a-f]+\nThread: Digger\n"},
             {SIGABRT, [] { abort(); }, "Signal: 6 \\(ABRT\\)"},
             {SIGSEGV, [] { kill(getpid(), SIGSEGV); }, "Signal: 11 \\(SEGV\\)"},
         }) {
        SCOPED_TRACE(c.report);
        TemporaryFolder folder;
        EXPECT_EQ(EndOf([&] {
            platform::startCrashReporting({.folder = folder.Path(), .header = "Version: 7\n", .afterwards = {}});
            c.failure();
        }),
            c.signal)
            << "it ends as it would have without the report";
        // The tr makes the listing a usable path; with two reports the names would run together
        // and the read would fail.
        const std::string path = OutputOf("ls " + folder.Path() + "/*.crash | tr -d '\\n'");
        std::string report;
        ASSERT_TRUE(LReadFileBytes(path, report));
        EXPECT_THAT(report, ContainsRegex("^Version: 7\nDate/Time: " + OutputOf("date -u +%Y-%m-%d | tr -d '\\n'")));
        EXPECT_THAT(report, ContainsRegex(c.report));
        EXPECT_THAT(report, HasSubstr("/libc.so.6\n")) << "where the libraries lay";
        EXPECT_EQ(OutputOf("stat -c %a " + path), "600\n");
    }
}

TEST(CrashReports, StartTheProgramThatIsToFollow)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizer writes the report";
#endif
    TemporaryFolder folder;
    for (int i = 1; i <= 8; i++)
        std::ofstream(folder / ("2020-01-0" + std::to_string(i) + ".crash"));
    EndOf([&] {
        platform::startCrashReporting(
            {.folder = folder.Path(), .header = {}, .afterwards = {"/bin/touch", folder / "followed"}});
        WriteToNowhere();
    });
    // The second program runs apart from the dead child, so the shell looks for its file up to
    // nine times, 0.2 seconds apart. Of the eight old reports and the new one, five stay.
    EXPECT_EQ(OutputOf("cd " + folder.Path() +
                       "; for i in 1 2 3 4 5 6 7 8 9; do [ -e followed ] && break; sleep 0.2; done; "
                       "ls followed; ls *.crash | wc -l"),
        "followed\n5\n");
}

TEST(CrashReports, GoToTheServerAfterAClick)
{
    platform::Application::shared();
    setenv("DISPLAY", ":none", 1);
    FakeProgram browser("xdg-open");
    SecureServer server;
    LServiceHosts().webSite = "example.org";
    LServiceHosts().crashReportServer = server.Address();
    const std::string folder = LGetAppDataSubfolder("Logs");
    const std::string older = folder + "/2026-01-01.crash", report = folder + "/2026-01-02.crash";
    LReplaceFile(older, "Version: 1.0\nSignal: 11");
    LReplaceFile(report, "Version: 12.02\nSignal: 11");

    PressWhenAsked("No");
    RunCrashHandler(report);
    EXPECT_FALSE(browser.WasCalled());
    EXPECT_EQ(server.Requests(), "");

    PressWhenAsked("Report Bug");
    RunCrashHandler(older);
    EXPECT_THAT(browser.NextArguments(), ElementsAre(testing::Not(HasSubstr("dump"))));
    EXPECT_EQ(server.Requests(), "") << "it is of another version";

    // With this file the server logs the POST but refuses the upload, so the report has to stay
    // for another try.
    server.Put("full", "");
    PressWhenAsked("Report Bug");
    RunCrashHandler(report);
    EXPECT_THAT(browser.NextArguments(),
        ElementsAre(
            ContainsRegex("^https://example.org/software/bug.html\\?software=Orvelle&version=12.02&"
                          "xi=AbTermOrHang-Linux[0-9]+&iid=&data=dump%3DLinux_Orvelle_.*crash%26memfrhp%3D[0-9]+"
                          "%26memphys%3D[0-9]+%26cpu%3D")));
    EXPECT_EQ(server.Requests(), "POST /minidumpupload HTTP/1.0\n");
    EXPECT_EQ(OutputOf("ls " + folder), "2026-01-01.crash\n2026-01-02.crash\n") << "the server didn't take it";

    unlink((server.files / "full").c_str());
    OutputOf("rm -f " + (server.files / "Linux_*"));
    PressWhenAsked("Report Bug");
    RunCrashHandler(report);
    EXPECT_EQ(OutputOf("cat " + (server.files / "Linux_Orvelle_*.crash")), "Version: 12.02\nSignal: 11");
    EXPECT_EQ(OutputOf("ls " + folder), "2026-01-01.crash\n");
    LServiceHosts() = {};
    unsetenv("DISPLAY");
}

TEST(RunMarkers, TellOfARunThatEndedByItself)
{
    LRunMarker marker;
    EXPECT_FALSE(marker.Check());
    // The child tells its result by the signal it dies of: SIGINT if Check gave false, SIGTERM if
    // true.
    EXPECT_EQ(EndOf([] { raise(LRunMarker().Check() ? SIGTERM : SIGINT); }), SIGINT) << "one runs already";
    marker.Remove();
    EXPECT_FALSE(marker.Check()) << "it has ended well";
    marker.Remove();

    EndOf([] {
        LRunMarker().Check();
        // SIGKILL can't be caught, so the marker stays behind and the next Check gives true.
        raise(SIGKILL);
    });
    EXPECT_TRUE(marker.Check());
    marker.Remove();
}
