/*
 * Checks that the main window has its pictures: toolbar images are looked up in the program's list
 * of picture numbers, everything else by running the program once for each type.
 */
#include "app/main_tables.h"
#include "platform/graphics/program_pictures.h"
#include "support/command.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(Pictures, AreThereForEveryButtonOfTheToolbar)
{
    const std::vector<int> numbers = platform::programPictureNumbers();
    for (const LToolBarTab& tab : MainToolBarTabs())
        for (const LToolBarItem& item : tab.items)
            if (item.style != LToolBarItem::Style::Separator)
                EXPECT_THAT(numbers, testing::Contains(item.image)) << item.text;
}

// The program says which one it misses.
TEST(Pictures, AreThereForEverythingElseInTheWindow)
{
    for (const char* type : {"datadvd", "videodvd"}) {
        // Standard error joins the output, so the search below also sees complaints written there.
        const std::string output = OutputOf("env -u DISPLAY -u WAYLAND_DISPLAY timeout 300 " ORVELLE_PROGRAM " -type " +
                                            std::string(type) + " -exit 2>&1");
        EXPECT_THAT(output, testing::Not(testing::HasSubstr("no picture")));
    }
}
