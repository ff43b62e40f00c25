#include "app/main_tables.h"

#include <algorithm>
#include <cctype>
#include <gtest/gtest.h>
#include <vector>

// A letter that two items share only walks between them.
TEST(MainMenu, EachLetterLeadsToOneItem)
{
    std::vector<std::string> menus = {""}; // the letters of those that are open, the innermost last
    for (const LMenuRow& row : MainMenuRows()) {
        const std::string title = row.title ? row.title : "";
        if (const size_t mark = title.find('&'); mark != title.npos) {
            const char letter = char(std::tolower(title[mark + 1]));
            EXPECT_EQ(menus.back().find(letter), std::string::npos) << title;
            menus.back() += letter;
        }
        if (row.command == -1 && !title.empty())
            menus.emplace_back();
        else if (row.command == -1)
            menus.pop_back();
    }
}
