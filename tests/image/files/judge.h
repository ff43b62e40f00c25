#pragma once

#include "image/buffers/image_buffer.h"

#include <string>
#include <string_view>

std::string ReadBytes(const std::string& path);
void WriteBytes(const std::string& path, std::string_view bytes);

// What ImageMagick reads in a file, standing upright, in BGRA32. A file that it can't read makes the test fail. Of a
// PSD file it is the layer: there ImageMagick takes the picture for one that lies on white.
void ReadByOthers(LImageBuffer& image, const std::string& path);

// ImageMagick writes the picture, with these options. The extension chooses the format.
void WriteByOthers(const LImageBuffer& image, const std::string& path, const std::string& options = {});

// The largest difference of a channel between two pictures; 256 when their sizes differ. Where both are invisible,
// colours don't count.
int LargestDifference(const LImageBuffer& a, const LImageBuffer& b);

// A picture with all kinds of colours and without any symmetry.
void PaintScene(LImageBuffer& image, LPixelFormat format, int width, int height);
