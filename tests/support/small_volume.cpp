#include "support/small_volume.h"

#include "support/temporary_folder.h"

#include <cstdio>
#include <fstream>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

constexpr int kCannotMount = 77;

// What is mounted from now on is seen by this process and its children alone.
static bool HideMounts()
{
    if (geteuid() == 0)
        return unshare(CLONE_NEWNS) == 0 && mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
    const std::string user = std::to_string(geteuid()), group = std::to_string(getegid());
    if (unshare(CLONE_NEWNS | CLONE_NEWUSER) != 0)
        return false;
    std::ofstream("/proc/self/uid_map") << user + " " + user + " 1";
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

void OnVolume(const std::function<bool(const std::string& folder)>& mount,
    const std::function<void(const std::string& folder)>& body)
{
    const TemporaryFolder folder;
    fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        const bool mounted = HideMounts() && mount(folder.Path());
        if (mounted)
            body(folder.Path());
        fflush(nullptr);
        _exit(mounted ? testing::Test::HasFailure() : kCannotMount);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == kCannotMount)
        GTEST_SKIP() << "no right to mount a volume";
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << "see above; ended with " << status;
}
