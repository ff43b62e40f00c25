#pragma once

#include "authoring/bluray/bluray_folder.h"
#include "authoring/movie_manager.h"
#include "foundation/threads/task_progress.h"

// Whether there is a menu to show: one whose first page has a button.
bool HasMenu(const LMovieManager& movie);

// Writes what the disc's menu program reads (see resources/bdmv/source): its pictures and font, what the titles are
// called, and with which clip of the playlist each begins.
LTaskResult WriteMenuFiles(
    LTaskProgress& progress, const LMovieManager& movie, const std::vector<size_t>& first_clips, BlurayFolder& folder);
