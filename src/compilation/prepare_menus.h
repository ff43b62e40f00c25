#pragma once

#include "authoring/movie_manager.h"
#include "compilation/compilation.h"
#include "foundation/person.h"

// Gives the disc the menus that were made for it, or none. False when something that belongs to them can't be read:
// missing_file is its path then.
bool PrepareMenus(LTaskProgress& progress, const DiscContent& content, LMovieManager& movie, std::string& missing_file);

void TellWhatMenuLacks(LPerson& person, const std::string& missing_file);
