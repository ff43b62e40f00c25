#pragma once

#include "media/output/encoders.h"
#include "video/settings/video_output_settings.h"
#include "video/sources/video_source.h"

// What the formats of film files want of pictures and sound. Discs are others.

bool IsFilmFileFormat(VideoFormat format); // whether FFmpegWriter writes it

bool NeedsSound(const VideoOutputSettings& settings); // silence, where the film has none

// FFmpeg's name for the kind of file.
const char* GetMuxerName(const VideoOutputSettings& settings);

// How the pictures are encoded. Bitrates are kilobits per second; what is 0 is left to the encoder.
struct FilmFileRates {
    int32_t average = 0;
    int32_t maximum = 0;
    int32_t buffer = 0;   // kilobits
    int32_t quality = -1; // on the codec's own scale; then there is no average
};
FilmFileRates FindFilmRates(const VideoOutputSettings& settings, const LVideoDescription& film);

// Gives the film a size, a shape and a frame rate that the format can have.
void FitFilmToFormat(const VideoOutputSettings& settings, LVideoDescription& film);

SoundEncoding FindFilmSound(const VideoOutputSettings& settings, int32_t sample_rate, uint8_t channels);
