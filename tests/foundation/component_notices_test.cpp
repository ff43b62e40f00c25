/*
 * Registers four notices and checks the joined texts: an empty notice leaves no separator behind,
 * and credits are added after the text that the caller passes in.
 */
#include "foundation/component_notices.h"

#include <gtest/gtest.h>

TEST(ComponentNotices, StandNewestFirstWithALineBetween)
{
    LRegisterComponentNotice("first");
    LRegisterComponentNotice("");
    LRegisterComponentNotice("second", "thanks");
    LRegisterComponentNotice("third");
    const std::string line = "\r\n\r\n===================\r\n\r\n";
    std::string licences;
    std::string credits = "Credits";
    LGetComponentNotices(licences, credits);
    EXPECT_EQ(licences, "third" + line + "second" + line + "first");
    EXPECT_EQ(credits, "Credits" + line + "thanks");
}
