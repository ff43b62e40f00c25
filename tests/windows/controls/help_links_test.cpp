/*
 * Checks that help links answer command ids in the order their pages were added: of two, 9022
 * opens the second, while 9020 and 9023 are refused.
 */
#include "controls/help_links.h"
#include "support/fake_program.h"

#include <cstdlib>
#include <gmock/gmock.h>

TEST(HelpLinks, OpenThePageOfTheirCommand)
{
    setenv("DISPLAY", ":none", 1);
    FakeProgram browser("xdg-open");
    LHelpLinks links;
    links.Add("http://127.0.0.1/first");
    links.Add("http://127.0.0.1/second");
    EXPECT_FALSE(links.OnCommand(9020));
    EXPECT_FALSE(links.OnCommand(9023));
    EXPECT_TRUE(links.OnCommand(9022));
    EXPECT_THAT(browser.NextArguments(), testing::ElementsAre("http://127.0.0.1/second"));
    unsetenv("DISPLAY");
}
