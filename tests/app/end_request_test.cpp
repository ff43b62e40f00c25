// Ctrl+C, a closed terminal or a logout in the middle of the work: no piece of an image is left, and the recorder is
// free for the next disc.

#include "app/program.h"
#include "foundation/programs/pipe_listener.h"
#include "foundation/settings/settings.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/film.h"
#include "support/temporary_folder.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace files = std::filesystem;

namespace {

// This stands before the program in a shell line, so the simulated recorder's library is loaded
// into the started program and not into the test itself.
constexpr const char* kWithBurner = "LD_PRELOAD=" SIMULATED_BURNER_LIBRARY;
// The inner quotes are for the shell, because the name of the drive has spaces. The spaces at both
// ends let callers append arguments directly.
constexpr const char* kBurn = " -drive 'ORVELLE SIMULATED BURNER' -type udfdvd -hide -exit ";

// One point in the program's work at which the signal arrives: disc is put into the recorder,
// arguments start the job, and reached is polled until it holds.
struct Moment {
    const char* name;
    std::string disc;
    std::string arguments;
    std::string reached; // a shell's condition, which knows $PROGRAM and $BURNER
};

// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of
// Moment; otherwise a failure shows the raw bytes of the struct.
void PrintTo(const Moment& moment, std::ostream* out)
{
    *out << moment.arguments;
}

class EndRequest : public testing::TestWithParam<Moment> {};

// Returns the process ID of the program itself: exec replaces the shell with env, and env replaces
// itself with the program. A signal to this ID therefore hits no shell in between, and waitpid
// sees how the program ended. The caller has to reap it.
pid_t Start(const std::string& arguments)
{
    const pid_t child = fork();
    if (child != 0)
        return child;
    const std::string line = std::string("exec env -u DISPLAY -u QT_QPA_PLATFORM ") + kWithBurner +
                             " " ORVELLE_PROGRAM + arguments + " >/dev/null 2>&1";
    execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
    // Reached only if the shell can't be started. _exit leaves out the exit handlers and the
    // buffered output that the child copied from the test.
    _exit(127);
}

TEST_P(EndRequest, LeavesNothingBehind)
{
    const Moment& moment = GetParam();
    const TemporaryFolder folder;
    files::create_directory(folder / "films");
    // The film is a sparse file: it takes hardly any disk space but gives 400 MB of work to
    // interrupt. The letter keeps the last burn short.
    OutputOf("truncate -s 400M " + (folder / "films/film") + " && echo letter >" + (folder / "films/letter"));
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        SCOPED_TRACE(strsignal(signal));
        SimulatedBurner burner;
        burner.Insert(moment.disc);
        // The relative paths in the arguments, $PWD in the conditions and the ls below all depend
        // on this folder.
        files::current_path(folder.Path());
        const pid_t program = Start(kBurn + moment.arguments);
        // The single quotes keep the outer shell from expanding $PROGRAM and $BURNER; the inner
        // one gets them from its environment. If the moment doesn't come within 100 seconds,
        // timeout ends the loop and the signal is sent all the same.
        OutputOf("PROGRAM=" + std::to_string(program) + " BURNER=" + burner.Folder() + " timeout 100 sh -c 'until " +
                 moment.reached + "; do sleep 0.01; done'");
        kill(program, signal);
        int status = 0;
        waitpid(program, &status, 0);
        // The program has to die of the signal itself. Cleaning up and then calling exit, even
        // with 128 plus the signal's number, would not pass.
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == signal) << status;
        // With -A hidden files count as well, so a leftover piece under a dotted name is found,
        // too.
        EXPECT_EQ(OutputOf("ls -A"), "films\n");
        EXPECT_FALSE(files::exists(burner.Folder() + "/locked"));
    }
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    const Outcome next = Orvelle(kBurn + std::string("-burn -file films/letter"), kWithBurner);
    EXPECT_EQ(next.status, 0) << next.output;
    // The working folder belongs to the whole test process, so the next test must not inherit this
    // one.
    files::current_path("/");
}

// Polls instead of blocking, so a program that ignores SIGTERM can't hang the test: 200 rounds of
// 50 ms give it about 10 seconds. After that it is killed and reaped, and the status then names
// SIGKILL, so the last check fails as well.
void ExpectEnd(pid_t program, const std::string& what)
{
    int status = 0;
    pid_t ended = 0;
    kill(program, SIGTERM);
    for (int i = 0; i < 200 && !ended; i++) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        ended = waitpid(program, &status, WNOHANG);
    }
    EXPECT_EQ(ended, program) << what;
    if (!ended) {
        kill(program, SIGKILL);
        waitpid(program, &status, 0);
    }
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGTERM) << status;
}

// The files, their image, the project or the folder for temporary files may lie on a server that has gone.
TEST(AFileThatHangs, KeepsNoScriptFromEnding)
{
    const TemporaryFolder folder;
    SimulatedBurner burner; // its files hang
    files::create_directories(folder / "letters/old");
    const std::string letter = "letters/old/one", image = "./new.iso";
    std::ofstream(folder / letter) << "Dear all,";
    files::current_path(folder.Path());
    MakeFilm("film.mpg", 1);
    files::create_directory("temp");
    std::ofstream("boot.ovp") << "<OrvelleProject type='7'><BootFile>boot.img</BootFile></OrvelleProject>";
    // The started program reads this setting, and it would outlast the test if it were not deleted
    // at the end.
    LSettings::SetString("Settings", "TempFolder", folder / "temp");
    // Each pair holds what follows -file and the path that falls silent meanwhile. The first pair
    // spells out the type for the braced ones.
    for (const auto& [path, silent] : {std::pair("letters", letter), {"letters/old/one", letter}, {"letters", image},
             {"letters -load disc.ovp", "disc.ovp"}, {"letters -load boot.ovp", "boot.img"},
             {"film.mpg -type videodvd", "temp"}}) {
        // An empty file beside the path makes it hang: "temp" needs "temp.hangs". It is removed
        // after each round, so one path hangs at a time.
        std::ofstream(silent + ".hangs") << "";
        const pid_t program = Start(kBurn + std::string("-drive ./new.iso -burn -file ") + path);
        int status = 0;
        // The program gets a second to run into the silent path. If waitpid then returns its ID
        // instead of 0, it has already ended and the round proves nothing.
        std::this_thread::sleep_for(std::chrono::seconds(1));
        EXPECT_EQ(waitpid(program, &status, WNOHANG), 0) << "doesn't hang";
        ExpectEnd(program, path + (" while " + silent + " hangs"));
        files::remove(silent + ".hangs");
    }
    LSettings::DeleteValue("Settings", "TempFolder");
    files::current_path("/");
}

// Music on its way from or to a disc lies in the folder for temporary files.
TEST(AFileThatHangs, KeepsNoMusicDiscFromBeingStopped)
{
    const TemporaryFolder folder;
    files::current_path(folder.Path());
    OutputOf("mkdir temp && sox -n -r 44100 -c 2 song.wav synth 60 sine 300");
    LSettings::SetString("Settings", "TempFolder", folder / "temp");
    for (const auto& [disc, job, reached] :
        {std::tuple("type cd-r\nspeed 300", "-file song.wav -burn", "test -s $BURNER/disc.audio"),
            {"type cd-r\ntrack 1 0 300000 audio\ncomplete", "-copy /dev/sr1",
                "ls -l /proc/$PROGRAM/fd 2>/dev/null | grep -q temp/music"}}) {
        // The copy needs two recorders at once, one with the finished audio disc and one with a
        // blank CD-R.
        SimulatedBurner burner, other(&burner);
        burner.Insert(disc);
        other.Insert("type cd-r");
        const pid_t program = Start(std::string(" -drive /dev/sr0 -type audio -hide -exit ") + job);
        OutputOf("PROGRAM=" + std::to_string(program) + " BURNER=" + burner.Folder() + " timeout 30 sh -c 'until " +
                 reached + "; do sleep 0.01; done'");
        // Unlike in the test above, the folder falls silent only when the job is already under
        // way.
        std::ofstream("temp.hangs") << "";
        std::this_thread::sleep_for(std::chrono::seconds(1));
        ExpectEnd(program, job);
        files::remove("temp.hangs");
    }
    LSettings::DeleteValue("Settings", "TempFolder");
    files::current_path("/");
}

// Runs without a shell and without the simulated recorder, in the test's own environment. The
// caller has to reap it.
pid_t StartWindow()
{
    const pid_t child = fork();
    if (child == 0) {
        execl(ORVELLE_PROGRAM, "orvelle", "-type", "datadvd", nullptr);
        _exit(127);
    }
    return child;
}

TEST(AWindowThatIsToldToEnd, LeavesWhatComesToTheNextOne)
{
    const pid_t old = StartWindow();
    // Waits until the window listens on its pipe, and gives up if the process ends before that.
    while (!LConnectPipe("Orvelle") && waitpid(old, nullptr, WNOHANG) == 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(Orvelle("-type datacd -hide", "QT_QPA_PLATFORM=offscreen").status, 0); // it is at work
    kill(old, SIGTERM);
    std::this_thread::sleep_for(std::chrono::milliseconds(100)); // it goes on for half a second
    const pid_t next = StartWindow();
    // Once the old one is gone, a next one that had handed over its arguments would have ended,
    // too; a window of its own is still running.
    waitpid(old, nullptr, 0);
    EXPECT_EQ(waitpid(next, nullptr, WNOHANG), 0) << "was handed to the old one and ended with it";
    kill(next, SIGKILL);
    waitpid(next, nullptr, 0);
}

// Nothing of the failed program may hold the recorder, and its tray opens again after the next disc.
TEST(Crash, InTheMiddleOfADiscLeavesTheRecorderToTheNextOne)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizer writes the report";
#endif
    const TemporaryFolder folder;
    OutputOf("truncate -s 400M " + (folder / "film") + " && echo letter >" + (folder / "letter"));
    SimulatedBurner burner;
    burner.Insert("type dvd+r\nspeed 20000");
    files::current_path(folder.Path()); // for the core dump
    const pid_t program = Start(kBurn + ("-burn -file " + (folder / "film")));
    OutputOf("timeout 100 sh -c 'until test -s " + burner.Folder() + "/disc.img; do sleep 0.01; done'");
    kill(program, SIGSEGV);
    int status = 0;
    waitpid(program, &status, 0);
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGSEGV) << status;

    // It is the same simulated recorder that the crashed program was using, not a fresh one.
    burner.Insert("type dvd+r");
    const Outcome next = Orvelle(kBurn + ("-burn -file " + (folder / "letter")), kWithBurner);
    EXPECT_EQ(next.status, 0) << next.output;
    EXPECT_FALSE(files::exists(burner.Folder() + "/locked"));
    files::current_path("/");
}

// An image in the making shows up in /proc as an open file marked deleted: it has no name in the
// folder yet, so the first and the last moment look for that mark.
INSTANTIATE_TEST_SUITE_P(While, EndRequest,
    testing::Values(Moment{.name = "AnImageIsWritten",
                        .disc = "",
                        .arguments = "-file films -drive ./new.iso -burn",
                        .reached = "ls -l /proc/$PROGRAM/fd 2>/dev/null | grep -q \"$PWD.*deleted\""},
        Moment{.name = "ADiscIsWritten",
            .disc = "type dvd+r\nspeed 20000",
            .arguments = "-file films -burn",
            .reached = "test -s $BURNER/disc.img"},
        Moment{.name = "ADiscIsFinishedOrCompared",
            .disc = "type dvd+r",
            .arguments = "-file films -burn",
            .reached = "grep -q track $BURNER/disc.txt"},
        Moment{.name = "ADiscIsErased",
            .disc = "type dvd+rw\ncapacity 40000\nspeed 40000\nformatted",
            .arguments = "-erase",
            .reached = "test -e $BURNER/locked"},
        Moment{.name = "ADiscIsRead",
            .disc = "type dvd-r\ntrack 1 0 400000 data\ncomplete",
            .arguments = "-isocreate new.iso",
            .reached = "ls -l /proc/$PROGRAM/fd 2>/dev/null | grep -q \"$PWD.*deleted\""}),
    [](const auto& info) { return std::string(info.param.name); });

} // namespace
