#pragma once

#include <string>

struct AVFormatContext;

namespace platform {

// The entry of uncompressed sound in an MP4 file says 16 bits, whatever it has; the truth stands in a box of its own.
// FFmpeg 5 doesn't read that, and 24 or 32 bits become loud noise.
bool MayHaveWrongSampleSize(const AVFormatContext& file);

// Under this URL FFmpeg reads the same file with the true numbers in their places. Empty when they are there already.
std::string MakeUrlWithTrueSampleSizes(const std::string& path);

} // namespace platform
