#pragma once

#include "authoring/movie_manager.h"

#include <string_view>

// Values as templates write them.

// Digits at the beginning of the text, else 0. Nothing in a template is larger than a few pages.
int ReadTemplateNumber(std::string_view text);

// A template's type, by its number. An empty one is none.
LMovieManager::MenuMode ReadMenuMode(std::string_view type);

// "FF8000" or "0xFF8000"; what is missing counts as 0.
LGuiColor ReadTemplateColor(std::string_view text);

// The words for them. Any other one stands for kUnscaled and kCentre.
const char* GetFitWord(MenuPage::Fit fit);
const char* GetAlignWord(MenuItem::Align align);
MenuPage::Fit ReadFit(std::string_view word);
MenuItem::Align ReadAlign(std::string_view word);
