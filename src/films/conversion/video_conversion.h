#pragma once

#include "films/conversion/clip_sequence.h"
#include "sound/sound_writer.h"
#include "video/settings/video_output_settings.h"
#include "video/sources/video_writer.h"

#include <functional>

// The two ends of a film file that is being made. The sound's is finished first, the picture's closes the file.
struct LFilmWriters {
    LVideoWriterPtr video;
    LPtr<LSoundWriter> sound;
};

// Makes the writers for a film; without a sample rate for one without sound. There is always one for the pictures:
// where it fails, that one says why. What else the writers need to know, whoever hands this function over has put into
// it.
using LOpenFilmWriters = std::function<LFilmWriters(
    LTaskProgress&, const LVideoDescription&, int32_t sample_rate, uint8_t channels, const VideoOutputSettings&)>;

// A film that becomes a file. It is used once.
struct VideoConversionJob {
    LMediaSources film;
    LFilmWriters output;

    std::string text = "Converting video file...";
    int64_t expected_duration = 0;  // as measured before, for films that don't know it until their end
    bool repeat_last_frame = false; // once more at the end, marked with kRepeatedAtEnd

    // How it went.
    int64_t duration = 0;       // until the last picture was over
    std::string failure_reason; // for the person
};

// Opens the file's writers for the film, and brings pictures and sound into the form that they take. Pictures are
// scaled once, on several threads.
LTaskResult OpenEncodingPipeline(LTaskProgress& progress, VideoConversionJob& job, const VideoOutputSettings& settings,
    const LOpenFilmWriters& open);

// Writes the film. A file that isn't done is given up with the job's writers, and they take it away.
LTaskResult RunVideoConversion(LTaskProgress& progress, VideoConversionJob& job);
