#pragma once

#include "authoring/chapter_list.h"
#include "foundation/person.h"

namespace platform {
class View;
}

// Lets the person choose a file of chapters for a film of this length, in milliseconds. They take the place of those in
// the list, which stay as they were when this is false.
bool ImportChapterFile(platform::View* parent, LPerson& person, int64_t film_length, ChapterList& chapters);
