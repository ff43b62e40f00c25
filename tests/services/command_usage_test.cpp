/*
 * Counts a few commands, saves the table and loads it into another one, then loads files whose
 * promised number of records can differ from what they hold.
 */
#include "services/command_usage.h"

#include "foundation/files/file.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

TEST(CommandUsage, IsKeptInAFile)
{
    const TemporaryFolder folder;
    const std::string path = folder / "counts";
    LCommandUsageTable table;
    for (int32_t command : {2005, 1004, 2005})
        table.Count(command);
    ASSERT_TRUE(table.Save(path));

    LCommandUsageTable again;
    again.Load(path);
    // 2005 was counted twice and comes before 1004; the record after these two has command 0.
    EXPECT_EQ(again.Records().size(), 64u);
    EXPECT_EQ(again.Records()[0].command, 2005);
    EXPECT_EQ(again.Records()[0].count, 2);
    EXPECT_EQ(again.Records()[2].command, 0);
}

TEST(CommandUsage, BelievesNoFileBlindly)
{
    const TemporaryFolder folder;
    struct Case {
        int32_t count;  // which the file promises
        size_t records; // which it has
        size_t read;
    };
    // The promised count is capped at 256, and -1 is treated as too large rather than as none. 300
    // promised with 100 present gives 100, while 10 of 10 still gives 64.
    for (const Case& c : {Case{0, 0, 64}, {10, 10, 64}, {300, 300, 256}, {-1, 300, 256}, {300, 100, 100}}) {
        SCOPED_TRACE(c.count);
        // The count comes first, then two numbers for each record.
        std::vector<int32_t> numbers(1 + 2 * c.records, 7);
        numbers[0] = c.count;
        const std::string_view bytes(reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(int32_t));
        ASSERT_TRUE(LReplaceFile(folder / "counts", bytes));
        LCommandUsageTable table;
        table.Load(folder / "counts");
        EXPECT_EQ(table.Records().size(), c.read);
        EXPECT_EQ(table.Records()[0].command, c.records ? 7 : 0);
    }
}
