#pragma once

#include "films/conversion/video_conversion.h"
#include "media/output/encoder_output.h"

// For OpenEncodingPipeline: makes a film file in the format of its settings.
LOpenFilmWriters MakeFilmFileOpener(const std::string& path, const FilmExtras& extras = {});

// In place of OpenEncodingPipeline: opens a film, too, and a file that takes its pictures as they are. Only the sound
// is encoded.
LTaskResult OpenLosslessPipeline(LTaskProgress& progress, VideoConversionJob& job, const std::string& film,
    const std::string& path, const VideoOutputSettings& settings, FilmExtras extras = {});
