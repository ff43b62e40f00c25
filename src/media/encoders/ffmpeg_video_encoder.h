#pragma once

#include "image/buffers/image_buffer.h"
#include "media/output/encoders.h"
#include "media/output/pass_stats.h"

#include <memory>

struct AVCodecContext;
struct AVDictionary;

// A picture that several encoders may look at.
using SharedPicture = std::shared_ptr<const LImageBuffer>;
SharedPicture SharePicture(LVideoFrame& frame); // takes it out of the frame

LRational FindTimeBase(double frame_rate); // one picture's time, in which encoders count
int64_t CountSteps(int64_t milliseconds, LRational time_base);

// What FFmpeg's encoders of pictures have in common. A class that derives from this one chooses the encoder and what it
// shall do.
class FFmpegVideoEncoder : public LVideoEncoder {
public:
    ~FFmpegVideoEncoder() override;

    bool Encode(LVideoFrame& frame) override;
    bool Encode(SharedPicture picture, int64_t step, bool is_key_frame = false); // time in steps of the time base
    bool Flush() override;
    bool GetPacket(EncodedPacket& packet) override;

    LRational GetTimeBase() const;          // 0:1 before it is open
    const AVCodecContext* GetCodec() const; // null before

protected:
    FFmpegVideoEncoder();

    // The encoder with the film's size, shape and rate, to be filled in further; null without FFmpeg or the encoder.
    AVCodecContext* Prepare(const char* encoder, const LImageFormat& format, double frame_rate);
    bool OpenPrepared(AVDictionary* options); // takes the options

    void MarkInterlaced(); // all pictures, the upper field first
    void UseStats(int pass, PassStats& stats);

private:
    struct Parts;

    const std::unique_ptr<Parts> m;
};
