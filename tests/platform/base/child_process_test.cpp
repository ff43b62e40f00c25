/*
 * Starts real programs and checks how they end, what they receive and what comes back. The first
 * tests use run, which takes the input and returns an Ended with the exit status and the captured
 * output. The piped tests hold a ChildProcess instead and call startPiped before they write, read
 * or wait. The last test checks how findProgram goes through PATH.
 */
#include "platform/base/child_process.h"

#include "support/temporary_folder.h"

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <poll.h>

using namespace platform;

namespace {

std::span<const std::byte> bytes(const std::string& text)
{
    return std::as_bytes(std::span(text));
}

std::string readToEnd(ChildProcess& child)
{
    std::string all;
    for (char buffer[1000]; const size_t count = child.read(std::as_writable_bytes(std::span(buffer)));)
        all.append(buffer, count);
    return all;
}

void writeFile(const std::string& path, std::string_view content, int mode)
{
    std::ofstream(path) << content;
    std::filesystem::permissions(path, std::filesystem::perms(mode));
}

} // namespace

TEST(ChildProcess, TellsHowAProgramHasEnded)
{
    struct Case {
        Arguments arguments;
        Ended::How how;
        int exitStatus;
    };
    // A signal leaves no exit status, so -1 stands for it, though the program counts as run. The
    // system executes neither /etc/passwd, which lacks the right, nor /etc, which is a folder.
    for (const Case& c : std::vector<Case>{
             {{"true"}, Ended::ran, 0},
             {{"/bin/sh", "-c", "exit 3"}, Ended::ran, 3},
             {{"sh", "-c", "kill -9 $$"}, Ended::ran, -1},
             {{"no such program"}, Ended::notStarted, -1},
             {{"/etc/passwd"}, Ended::notStarted, -1},
             {{"/etc"}, Ended::notStarted, -1},
             {{""}, Ended::notStarted, -1},
             {{}, Ended::notStarted, -1},
         }) {
        SCOPED_TRACE(testing::PrintToString(c.arguments));
        const Ended ended = run(c.arguments);
        EXPECT_EQ(ended.how, c.how);
        EXPECT_EQ(ended.exitStatus, c.exitStatus);
    }
}

TEST(ChildProcess, APresentFileThatCannotBeExecutedIsNotStarted)
{
    const TemporaryFolder folder;
    // The file exists and may be executed, but the system doesn't find its interpreter, so execve
    // fails.
    writeFile(folder / "broken", "#!/no/such/interpreter\n", 0755);
    EXPECT_EQ(run({folder / "broken"}).how, Ended::notStarted);
}

TEST(ChildProcess, ArgumentsArriveAsTheyAre)
{
    const std::string odd = "$(touch x) \"a\" 'b' `c` *\n\\ ;\xC3\xBC";
    // printf repeats its format for each argument, so the empty one shows as the second bar.
    EXPECT_EQ(run({"printf", "%s|", odd, ""}, {}, Output::capture).output, odd + "||");
}

TEST(ChildProcess, OnlyTheThreeStreamsReachTheProgram)
{
    // dup doesn't set close-on-exec, so this descriptor would get into the program if nothing kept
    // it back.
    const Descriptor leaking(dup(STDOUT_FILENO));
    const Ended ended = run({"sh", "-c", "ls /proc/$$/fd; readlink /proc/$$/fd/0"}, {}, Output::capture);
    EXPECT_EQ(ended.output, "0\n1\n2\n/dev/null\n");
}

TEST(ChildProcess, InputAndOutputMayBeLargerThanAnyPipe)
{
    // cat writes while it reads: if run gave all the input before it took output, both pipes would
    // fill and both sides would wait forever.
    const std::string input(3'000'000, 'x');
    EXPECT_EQ(run({"cat"}, input, Output::capture).output, input);
}

TEST(ChildProcess, AnOrphanThatKeepsTheOutputOpenIsNotWaitedFor)
{
    // The background sleep holds the output pipe, so reading until the pipe closes would take a
    // minute.
    const Ended ended = run({"sh", "-c", "sleep 60 2>/dev/null & echo $!"}, {}, Output::capture);
    EXPECT_EQ(ended.exitStatus, 0);
    const int orphan = std::stoi(ended.output);
    EXPECT_EQ(kill(orphan, SIGKILL), 0) << "it has ended before";
}

TEST(ChildProcess, AProgramThatIsGivenUpIsGone)
{
    const TemporaryFolder folder;
    const std::string id_file = folder / "id";
    // $0 is the path of the id file. The id is written before the empty line that wakes poll, so
    // it is there when the callback gives up by returning false. exec keeps the id, so it is sleep
    // that has to be gone.
    const Ended ended = run({"sh", "-c", "echo $$ > \"$0\"; echo; exec sleep 60", id_file}, {}, Output::capture,
        [](std::span<const int> descriptors) {
            pollfd output{descriptors[1], POLLIN, 0};
            poll(&output, 1, -1);
            return false;
        });
    EXPECT_EQ(ended.how, Ended::cancelled);
    int id = 0;
    std::ifstream(id_file) >> id;
    ASSERT_GT(id, 0);
    EXPECT_FALSE(openExitDescriptor(id));
}

TEST(ChildProcess, APipedProgramNeverWaitsForUsWhileWeWaitForIt)
{
    ChildProcess child;
    ASSERT_TRUE(child.startPiped({"cat"}));
    const std::string input(1'000'000, 'y');
    EXPECT_TRUE(child.write(bytes(input)));
    // Nothing has been read yet, so the object itself has to take in what cat returns, or cat
    // would block and never end.
    EXPECT_TRUE(child.wait());
    EXPECT_EQ(child.exitStatus(), 0);
    EXPECT_EQ(child.bytesWaiting(), input.size());
    EXPECT_EQ(readToEnd(child), input);
}

TEST(ChildProcess, APipedProgramAnswersWhileItRuns)
{
    ChildProcess child;
    ASSERT_TRUE(child.startPiped({"sed", "-u", "s/a/b/"}));
    EXPECT_EQ(child.bytesWaiting(), 0u);
    EXPECT_TRUE(child.write(bytes("aaa\n")));
    char answer[4] = {};
    EXPECT_EQ(child.read(std::as_writable_bytes(std::span(answer))), 4u);
    EXPECT_EQ(std::string(answer, 4), "baa\n");
}

TEST(ChildProcess, WritingToAProgramThatHasEndedFails)
{
    ChildProcess child;
    ASSERT_TRUE(child.startPiped({"true"}));
    // Without this wait the program might still hold its end of the pipe, and the write could
    // succeed.
    pollfd ended{child.exitDescriptor(), POLLIN, 0};
    poll(&ended, 1, -1);
    EXPECT_FALSE(child.write(bytes("too late")));
    EXPECT_EQ(readToEnd(child), "");
}

TEST(ChildProcess, ProgramsAreSoughtInPath)
{
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "a/tool");
    std::filesystem::create_directory(folder / "b");
    writeFile(folder / "a/plain", "", 0644);
    writeFile(folder / "b/tool", "", 0755);
    writeFile(folder / "b/plain", "", 0755);
    const std::string before = std::getenv("PATH");
    setenv("PATH", (":" + (folder / "a") + ":" + (folder / "b")).c_str(), 1);
    // In folder a, tool is a directory and plain has no right to be executed, so both are passed
    // over for those in b.
    EXPECT_EQ(findProgram("tool"), folder / "b/tool");
    EXPECT_EQ(findProgram("plain"), folder / "b/plain");
    EXPECT_EQ(findProgram("sh"), "");
    EXPECT_EQ(findProgram(folder / "a/plain"), "");
    setenv("PATH", before.c_str(), 1);
}
