#pragma once

#include "foundation/person.h"
#include "sound/sound_source.h"
#include "video/sources/video_source.h"

#include <string>

// A film that somebody wants to see. Pictures that are no film are shown as one, a second long.
struct LFilmToShow {
    LVideoSource video;
    LSoundSource sound;
};

// The person may give up while a slow disc is read. What is known of a failure has been told then, or is told by the
// sources.
LTaskResult LOpenFilm(LPerson& person, const std::string& title, const std::string& path, LFilmToShow& film);

// In milliseconds, 0 when nobody knows it. What is known already goes before what the file says.
int64_t LLengthToShow(const LFilmToShow& film, int64_t known_length);

bool LIsStillImageFile(const std::string& path);
