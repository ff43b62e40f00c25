#pragma once

#include "media/output/encoder_output.h"
#include "video/conversion/video_conversion.h"

// For OpenEncodingPipeline: makes a film file in the format of its settings.
LOpenFilmWriters MakeFilmFileOpener(const std::string& path, const FilmExtras& extras = {});
