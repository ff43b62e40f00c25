#pragma once

#include "media/reader/film_clock.h"
#include "media/reader/key_pictures.h"

#include <string>

// What is known of a file only once it has been read to its end. These keep it as long as the program runs and the file
// stays as it is. From any thread.

// Where recordings were joined.
void RememberParts(const std::string& path, const std::vector<FilmClock::Part>& parts);
std::vector<FilmClock::Part> RecallParts(const std::string& path); // none when nothing is known

void RememberKeyPictures(const std::string& path, const KeyPictures& pictures);
KeyPictures RecallKeyPictures(const std::string& path); // else only the first one is known
