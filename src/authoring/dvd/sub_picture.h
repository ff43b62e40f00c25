#pragma once

#include "image/buffers/image_buffer.h"

#include <cstdint>
#include <optional>
#include <vector>

// Codes a picture of four colours that a player lays over the film, from the upper left corner on. Index 0 is nothing;
// 1 becomes white, 2 black and 3 a shadow.
//
// With a duration in milliseconds it is seen that long. Without one it belongs to a menu: it stays, and only that part
// is seen that lies under a lit button, in the button's own colours.
//
// Empty when the picture has no indexed colours or is too large for a player.
std::vector<uint8_t> EncodeSubPicture(const LImageBuffer& picture, std::optional<int64_t> duration);
