#pragma once

#include "authoring/chapter_list.h"
#include "foundation/person.h"

#include <string>

// Before the chapters of a file are taken for a film of this length: asks the person when some lie beyond its end, and
// tells when the file has none that could be used. True when they are to be taken.
bool ValidateChapterFile(
    LPerson& person, const std::string& path, int64_t film_length, double film_frame_rate, const ChapterList& list);
