/*
 * Compares the memory figures with each other, and with changes the test makes to its own process.
 */
#include "platform/base/memory.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <vector>

TEST(Memory, IsNestedAsItsNamesSay)
{
    EXPECT_GT(platform::freeMemory(), 0u);
    EXPECT_GT(platform::availableMemory(), 0u);
    EXPECT_LT(platform::availableMemory(), platform::installedMemory());
    EXPECT_LT(platform::freeMemory(), platform::installedMemory());
}

TEST(Memory, SeesTheProcessGrowAndItsLimit)
{
    const uint64_t before = platform::processSize();
    // The vector fills its 64 MiB with zeros, so the pages are really in use.
    const std::vector<char> block(64 << 20);
    EXPECT_GE(platform::processSize(), before + block.size());

    rlimit old;
    ASSERT_EQ(getrlimit(RLIMIT_DATA, &old), 0);
    // The hard limit stays as it was, so the old soft limit can be restored without privileges.
    const rlimit lower = {uint64_t(8) << 30, old.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_DATA, &lower), 0);
    EXPECT_EQ(platform::dataLimit(), uint64_t(8) << 30);
    setrlimit(RLIMIT_DATA, &old);
    EXPECT_EQ(platform::dataLimit(), old.rlim_cur); // usually none: all bits set
}
