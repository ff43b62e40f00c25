#pragma once

#include "films/conversion/clip_sequence.h"
#include "media/output/open_film_output.h"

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

// Writes the film. A file that isn't done is given up with the job's writers, and they take it away.
LTaskResult RunVideoConversion(LTaskProgress& progress, VideoConversionJob& job);
