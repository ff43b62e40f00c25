#pragma once

#include "windows/menus/menu.h"

#include <cstdint>
#include <span>
#include <string_view>

// The menu bar of the program, at the top of its main window. Without one these do nothing.

// Shows the menu bar in a window, which gets its commands. It ends with the window.
void LSetMainMenu(LWindow& window);
LNativeMenu* LGetMainMenu();       // null without one
void LEnableMainMenu(bool enable); // as a whole; its items keep their own state

// Adds the menus of the table at the end. One with the title of an earlier menu takes its place.
void LLoadMainMenuFromTable(std::span<const LMenuRow> rows, LAcceleratorTable shortcuts);

void LMainMenuEnableItem(int32_t command, bool enable);
bool LMainMenuIsItemEnabled(int32_t command);
void LMainMenuEnableItems(std::span<const int32_t> commands, bool enable);
void LMainMenuEnableItemRange(int32_t first, int32_t last, bool enable);
void LMainMenuEnableSubmenu(std::string_view title, bool enable); // also one inside another
void LMainMenuCheckItem(int32_t command, bool checked);
void LMainMenuCheckRadioItem(int32_t first, int32_t last, int32_t checked);
void LMainMenuSetItemTitle(int32_t command, std::string_view title);
void LMainMenuSetItemShortcut(int32_t command, LAcceleratorTable shortcuts);
void LMainMenuSetItemToolTip(int32_t command, std::string_view text);
bool LMainMenuRemoveItem(int32_t command);
void LMainMenuRemoveSubmenu(std::string_view title);
platform::MenuItem* LMainMenuInsertItemBefore(int32_t command, int32_t other, std::string_view title);
platform::MenuItem* LMainMenuInsertItemAfter(int32_t command, int32_t other, std::string_view title);
void LMainMenuInsertSeparatorBefore(int32_t command);
