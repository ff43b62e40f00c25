#pragma once

#include <string>

namespace platform {

// On a Mac, names have letters and their accents one after the other. Joins them, as everybody else writes them.
std::u16string joinAccents(const std::u16string& text);

} // namespace platform
