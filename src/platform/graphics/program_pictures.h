#pragma once

#include "platform/graphics/picture.h"

#include <optional>

// The program's own pictures come with it and are known by their numbers: see resources/pictures/README.md.
namespace platform {

// Empty when there is no picture with this number.
Picture programPicture(int number);

// In points; nothing when the picture isn't a mouse pointer.
std::optional<Point> programCursorHotSpot(int number);

std::vector<int> programPictureNumbers();

} // namespace platform
