#pragma once

#include <cstdint>
#include <span>

namespace platform {

struct PictureFacts;

// Takes over what Exif data (a small TIFF file inside the picture's) says about the orientation, and about the
// resolution when it isn't known yet.
void readExif(std::span<const uint8_t> data, PictureFacts& facts);

} // namespace platform
