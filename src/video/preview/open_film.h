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

bool LIsStillImageFile(const std::string& path);
