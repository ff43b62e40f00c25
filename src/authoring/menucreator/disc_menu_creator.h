#pragma once

#include "authoring/movie_manager.h"

#include <optional>

namespace platform {
class View;
}

// Lets the person choose and change the menu of a disc. On "Save Menu" it is the compilation's current template, and
// the answer its type; nothing when it was cancelled.
std::optional<LMovieManager::MenuMode> RunDiscMenuCreator(platform::View* parent, LMovieManager movie);
