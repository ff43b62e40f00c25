/*
 * Checks that the help menu is built anew from the service addresses at each call, and that rows
 * depending on an address appear only once it is set.
 */
#include "app/help_menu.h"

#include "foundation/network/service_hosts.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(HelpMenu, ShowsOnlyWhatLeadsSomewhere)
{
    const auto commands = [] {
        std::vector<int32_t> all;
        for (const LMenuRow& row : MakeHelpMenu())
            all.push_back(row.command);
        return all;
    };
    EXPECT_THAT(commands(), ElementsAre(-1, kCommandHelpPage, 0, 9036, -1));
    LServiceHosts().twitterPage = "example.org/news";
    EXPECT_THAT(commands(), ElementsAre(-1, kCommandHelpPage, 0, 9031, 9036, -1));
    LServiceHosts().componentServer = "example.org";
    LServiceHosts().productPage = "example.org/orvelle";
    EXPECT_THAT(commands(), ElementsAre(-1, kCommandHelpPage, 0, 3333, 0, 9031, 9036, 0, 9405, -1));
    // The addresses are shared by the whole process, so later tests need the defaults back.
    LServiceHosts() = {};
}
