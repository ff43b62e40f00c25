#pragma once

#include "films/conversion/video_conversion.h"

#include <string>

// Opens a film file in the format of its settings, and brings the job's pictures and sound into the form that it takes.
// Pictures are scaled once, on several threads.
LTaskResult OpenEncodingPipeline(LTaskProgress& progress, VideoConversionJob& job, const VideoOutputSettings& settings,
    const std::string& path, const FilmExtras& extras = {});

// Opens a film, too, and a file that takes its pictures as they are. Only the sound is encoded.
LTaskResult OpenLosslessPipeline(LTaskProgress& progress, VideoConversionJob& job, const std::string& film,
    const std::string& path, const VideoOutputSettings& settings, FilmExtras extras = {});

// The steps of OpenEncodingPipeline before and after the file is opened: what the pictures are to be like there, and
// the way from the film to the job's writers.
LTaskResult PrepareFilm(
    LTaskProgress& progress, VideoConversionJob& job, const VideoOutputSettings& settings, LVideoDescription& pictures);
LTaskResult FitFilmToWriters(LTaskProgress& progress, VideoConversionJob& job, const VideoOutputSettings& settings);
