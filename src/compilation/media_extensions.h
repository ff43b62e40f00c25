#pragma once

#include <string_view>

// What a file seems to be, by its extension with the point in front; case doesn't matter.
bool IsNonMediaExtension(std::string_view extension); // never music or film
bool IsAddableAudioExtension(std::string_view extension);
bool IsFilmExtension(std::string_view extension);
