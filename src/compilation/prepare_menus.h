#pragma once

#include "authoring/movie_manager.h"
#include "compilation/compilation.h"
#include "foundation/person.h"

// Gives the disc the menus that were made for it, or none. False when something that belongs to them is gone; the
// person has been told then.
bool PrepareMenus(LPerson& person, const DiscContent& content, LMovieManager& movie);
