#pragma once

#include "authoring/menu_page.h"

// How a page of a menu looks before any button is lit: its background, its texts and its buttons. The size is that for
// which the page was laid out.
void DrawMenuPage(const MenuPage& page, int32_t width, int32_t height, LImageBuffer& picture);

// For menus that leave some of it to the player, and for previews, whose background stays the same. The background
// makes the picture, in BGRA32; items are painted on one.
void DrawMenuBackground(const MenuPage& page, int32_t width, int32_t height, LImageBuffer& picture);
void DrawMenuItems(const MenuPage& page, LImageBuffer& picture);
void DrawMenuItem(const MenuItem& item, LImageBuffer& picture);

// The label as far as it fits into the item's width, with "..." where it is cut.
std::string FitMenuLabel(const MenuItem& item);
