/*
 * Runs a test's body in a forked child that has its own view of the mounts, with a volume mounted
 * on a temporary folder. The child reports through its exit code, which the parent turns into a
 * skip, a pass or a failure. OnSmallVolume is the same with a tmpfs of a given size.
 */
#include "support/small_volume.h"

#include "support/temporary_folder.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

// Has to differ from 0 and 1, with which the child tells whether the body had failures.
constexpr int kCannotMount = 77;

// What is mounted from now on is seen by this process and its children alone.
static bool HideMounts()
{
    // Root needs no user namespace. Making all mounts private matters, as a shared one would pass
    // the new volume on to the rest of the system.
    if (geteuid() == 0)
        return unshare(CLONE_NEWNS) == 0 && mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
    // Read before unshare: in the new namespace the ids aren't mapped yet and would come out as
    // the overflow id.
    const std::string user = std::to_string(geteuid()), group = std::to_string(getegid());
    if (unshare(CLONE_NEWNS | CLONE_NEWUSER) != 0)
        return false;
    std::ofstream("/proc/self/uid_map") << user + " " + user + " 1";
    // Without this the kernel doesn't let an unprivileged process write gid_map.
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/gid_map") << group + " " + group + " 1";
    return mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}

void OnSmallVolume(size_t byte_count, const std::function<void(const std::string& folder)>& body)
{
    const std::string size = "size=" + std::to_string(byte_count);
    OnVolume(
        [&size](const std::string& folder) { return mount("none", folder.c_str(), "tmpfs", 0, size.c_str()) == 0; },
        body);
}

// One that is about to end may hold a lock, as that of the memory, which the child would wait for in vain.
static void WaitForOtherThreads()
{
    // In steps of 10 ms this is 2 seconds at most; then the fork happens anyway.
    constexpr int kPatience = 200;
    const auto count = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
    for (int i = 0; i < kPatience && count() > 1; i++)
        usleep(10'000);
}

void OnVolume(const std::function<bool(const std::string& folder)>& mount,
    const std::function<void(const std::string& folder)>& body)
{
    const TemporaryFolder folder;
    WaitForOtherThreads();
    // Text still in the buffers would be copied by the fork and printed twice.
    fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        const bool mounted = HideMounts() && mount(folder.Path());
        if (mounted)
            body(folder.Path());
        fflush(nullptr);
        // _exit runs no destructors, so the folder stays for the parent to remove; hence also the
        // flush by hand.
        _exit(mounted ? testing::Test::HasFailure() : kCannotMount);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == kCannotMount)
        GTEST_SKIP() << "no right to mount a volume";
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << "see above; ended with " << status;
}
