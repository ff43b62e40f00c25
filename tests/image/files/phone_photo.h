#pragma once

#include "image/buffers/image_buffer.h"

#include <string>

// Writes a BGRA32 picture as phones do: as it lies on the sensor, with a note how to turn it. The orientation is one of
// Exif's, 1 to 8.
void WritePhonePhoto(const LImageBuffer& image, const std::string& path, int orientation);
