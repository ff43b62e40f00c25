#pragma once

#include "windows/menus/menu.h"

#include <vector>

class LWindow;

inline constexpr int32_t kCommandHelpPage = 9020;

// The table of the Help menu. What needs a server or a page that the build doesn't name is left out.
std::vector<LMenuRow> MakeHelpMenu();

bool HandleHelpMenuCommand(LWindow& window, int32_t command); // false when it isn't one of them
