#pragma once

#include "media/encoders/ffmpeg_video_encoder.h"
#include "video/sources/video_source.h"

// H.264 for Blu-ray discs. There is a key frame in every second, and where a picture asks for one.
class BlurayVideoEncoder : public FFmpegVideoEncoder {
public:
    static constexpr int kHighestBitrate = 40'000; // kilobits per second, in every player

    bool Open(const LVideoDescription& film, int average_bitrate, bool is_interlaced);
};
