#pragma once

#include "authoring/chapter_list.h"
#include "films/preview/open_film.h"

namespace platform {
class View;
}

// Shows a film with its chapters, which can be set, moved, typed, imported and exported. True when the person has
// confirmed them; else they stay as they were. The length is the film's, in milliseconds.
bool RunChapterManager(
    platform::View* parent, const char* title, const LFilmToShow& film, int64_t length, ChapterList& chapters);
