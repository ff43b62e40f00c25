#include "foundation/programs/argument_record.h"

#include <gtest/gtest.h>

using Arguments = std::vector<std::string>;

TEST(ArgumentRecord, TakesWhatFits)
{
    const std::string longest(259, 'x');
    for (const Arguments& arguments : {Arguments{"orvelle", longest, ""}, Arguments(128, "a")}) {
        const std::optional<LArgumentRecord> record = LMakeArgumentRecord(arguments);
        ASSERT_TRUE(record);
        EXPECT_EQ(LGetRecordArguments(*record), arguments);
    }
    EXPECT_FALSE(LMakeArgumentRecord({"orvelle", longest + "x"}));
    EXPECT_FALSE(LMakeArgumentRecord(Arguments(129, "a")));
}

TEST(ArgumentRecord, ACountFromOutsideIsNotTrusted)
{
    LArgumentRecord record;
    record.count = -1;
    EXPECT_EQ(LGetRecordArguments(record).size(), 0u);
    record.count = INT32_MAX;
    EXPECT_EQ(LGetRecordArguments(record).size(), 128u);
}
