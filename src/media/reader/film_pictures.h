#pragma once

#include "video/sources/video_source.h"

#include <memory>

class FFmpegReader;

// The pictures of an open film. Any thread may ask for them, one after the other.
LVideoSource OpenFilmPictures(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film);
