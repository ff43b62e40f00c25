#pragma once

#include "media/reader/film_clock.h"

#include <string>

// Where recordings were joined in a file is known only once it has been read to its end. These keep it as long as the
// program runs and the file stays as it is. From any thread.
void RememberParts(const std::string& path, const std::vector<FilmClock::Part>& parts);
std::vector<FilmClock::Part> RecallParts(const std::string& path); // none when nothing is known
