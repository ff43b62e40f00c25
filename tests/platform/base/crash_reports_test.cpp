/*
 * Lets eight threads of a forked child crash together, ten times over, and checks that the child
 * dies of SIGSEGV and leaves a whole report. The fork keeps the crash out of the test program,
 * which learns the child's end from waitpid.
 */
#include "platform/base/crash_reports.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <csignal>
#include <gtest/gtest.h>
#include <latch>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

// Damaged memory rarely stops a single thread. The last thing in a report is the list of libraries, with the stack of
// the first thread at its end.
TEST(CrashReports, AreWholeWhenManyThreadsFailAtOnce)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizer writes the report";
#endif
    for (int time = 0; time < 10; time++) {
        const TemporaryFolder folder;
        const pid_t child = fork();
        if (child == 0) {
            const rlimit none = {0, 0};
            setrlimit(RLIMIT_CORE, &none);
            platform::startCrashReporting({.folder = folder.Path(), .header = {}, .afterwards = {}});
            constexpr int kThreads = 8;
            std::latch start(kThreads);
            std::vector<std::thread> threads;
            for (int i = 0; i < kThreads; i++)
                threads.emplace_back([&start] {
                    // Each thread has its stack before it comes to the latch, so nothing is left
                    // to prepare between the common start and the signal.
                    const platform::SignalStack stack;
                    start.arrive_and_wait();
                    raise(SIGSEGV);
                });
            for (std::thread& thread : threads)
                thread.join();
            // Reached only if no signal has ended the child; then WIFSIGNALED is false and the
            // test fails.
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGSEGV) << status;
        EXPECT_NE(OutputOf("grep -F '[stack]' " + folder.Path() + "/*.crash"), "") << time;
    }
}
