#include "support/small_volume.h"

#include "support/temporary_folder.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

constexpr int kCannotMount = 77;

static bool Mount(size_t byte_count, const std::string& folder)
{
    const int namespaces = CLONE_NEWNS | (geteuid() == 0 ? 0 : CLONE_NEWUSER);
    const std::string size = "size=" + std::to_string(byte_count);
    return unshare(namespaces) == 0 && mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
           mount("none", folder.c_str(), "tmpfs", 0, size.c_str()) == 0;
}

void OnSmallVolume(size_t byte_count, const std::function<void(const std::string& folder)>& body)
{
    const TemporaryFolder folder;
    fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        const bool mounted = Mount(byte_count, folder.Path());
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
