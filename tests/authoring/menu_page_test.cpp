/*
 * Checks that added buttons are linked by numbers from 1, round both ends.
 */
#include "authoring/menu_page.h"

#include <gtest/gtest.h>

TEST(MenuPage, ArrowKeysGoRound)
{
    MenuPage page;
    for (int i = 0; i < 3; i++)
        page.AddButton({});
    EXPECT_EQ(page.buttons[0].up, 3);
    EXPECT_EQ(page.buttons[0].right, 2);
    EXPECT_EQ(page.buttons[2].left, 2);
    EXPECT_EQ(page.buttons[2].down, 1);
}
