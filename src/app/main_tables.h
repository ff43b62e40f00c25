#pragma once

#include "controls/tabbed_tool_bar.h"
#include "windows/menus/menu.h"

#include <span>

// The menus, keys and toolbar of the main window.
std::span<const LMenuRow> MainMenuRows();
LAcceleratorTable MainAccelerators();
std::span<const LToolBarTab> MainToolBarTabs();
