#include "foundation/settings/usage_stats.h"

#include "foundation/settings/settings.h"

#include <gtest/gtest.h>

TEST(UsageStats, CountAndNameTheLastFailure)
{
    IncrementUsageStat("burns");
    IncrementUsageStat("burns");
    EXPECT_EQ(LSettings::GetString("UsageStats", "burns"), "2");

    SetLastFailure("Burn", "No disc");
    EXPECT_EQ(LSettings::GetString("UsageStats", "LastFailed"), "Burn");
    EXPECT_EQ(LSettings::GetString("UsageStats", "LastFailedReason"), "No disc");
}
