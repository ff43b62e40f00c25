#pragma once

#include "media/encoders/ffmpeg_video_encoder.h"
#include "media/filewriter/film_file_format.h"
#include "video/settings/video_output_settings.h"
#include "video/sources/video_source.h"

// The pictures of a film file, by the codec of its settings.
class FilmFileEncoder : public FFmpegVideoEncoder {
public:
    // With the stats of a film that is encoded twice.
    bool Open(const LVideoDescription& film, const VideoOutputSettings& settings, bool has_global_header, int pass = 0,
        PassStats* stats = nullptr);

private:
    bool BeginPass(int32_t codec, const FilmFileRates& rates, int pass, PassStats& stats, AVDictionary*& options);
};
