#pragma once

#include "media/encoders/ffmpeg_video_encoder.h"
#include "video/settings/video_output_settings.h"
#include "video/sources/video_source.h"

// The pictures of a film file, by the codec of its settings.
class FilmFileEncoder : public FFmpegVideoEncoder {
public:
    bool Open(const LVideoDescription& film, const VideoOutputSettings& settings, bool has_global_header);
};
