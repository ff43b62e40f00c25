#pragma once

#include <memory>

struct TIFFOpenOptions;

namespace platform {

// To open a file so that nothing is printed and no damaged number takes all the memory.
std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> safeTiffOptions();

} // namespace platform
