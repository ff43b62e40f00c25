#include "foundation/files/file_state.h"

#include "support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool g_remembers_wrong_time = false;

// These stand before those of the system, so that a test can be on a share whose times this computer doesn't know.
extern "C" int stat(const char* path, struct stat* facts) noexcept
{
    const int result = fstatat(AT_FDCWD, path, facts, 0);
    facts->st_mtim.tv_sec += g_remembers_wrong_time;
    return result;
}

extern "C" int statx(int folder, const char* path, int flags, unsigned mask, struct statx* facts) noexcept
{
    if (flags & AT_STATX_FORCE_SYNC)
        g_remembers_wrong_time = false;
    return int(syscall(SYS_statx, folder, path, flags, mask, facts));
}

TEST(FileState, IsThatOfTheServer)
{
    const TemporaryFolder share;
    std::ofstream(share / "film") << "film";
    const FileState before(share / "film");
    g_remembers_wrong_time = true;
    EXPECT_TRUE(FileState(share / "film") == before);
    std::ofstream(share / "film") << "another film";
    EXPECT_FALSE(FileState(share / "film") == before);
}
