#pragma once

#include "media/encoders/ffmpeg_video_encoder.h"
#include "video/sources/video_source.h"

struct Mpeg2Settings {
    static constexpr int kHighestBitrate = 9800; // that DVD players take

    int average_bitrate = 4000; // kilobits per second
    int max_bitrate = 9000;
    int max_b_frames = 2;
    bool is_dvd = true;
    bool is_interlaced = false;

    // Of a film that is encoded twice: the first pass writes down what the second one reads. 0 for one pass only.
    int pass = 0;
    PassStats* stats = nullptr;

    int64_t buffer_level = 1'376'256; // bits that wait in a DVD player's buffer when the first picture is decoded

    // 16 is usual between pictures. Larger ones leave out more detail than the coarsest quantiser does. 0: the format's
    // own steps.
    int detail_step = 0;
};

// MPEG-2 for DVDs, or for other players. On a DVD all groups of pictures have the same length and need no others.
class FFmpegMpeg2Encoder : public FFmpegVideoEncoder {
public:
    static constexpr int64_t kDvdBuffer = 1'835'008; // bits, in every player

    bool Open(const LVideoDescription& film, const Mpeg2Settings& settings);
};

int GetDvdGroupLength(const LImageFormat& format); // pictures

// Writes the time that players show into a packet that begins a group: that of the picture with this number.
void SetGroupTime(EncodedPacket& packet, int64_t picture);
