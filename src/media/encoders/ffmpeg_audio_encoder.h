#pragma once

#include "media/output/encoders.h"

#include <memory>

// Sound through one of FFmpeg's encoders: "ac3" for DVDs. Their samples are floats, each channel by itself.
class FFmpegAudioEncoder : public LAudioEncoder {
public:
    FFmpegAudioEncoder();
    ~FFmpegAudioEncoder() override;

    bool Open(const char* encoder, int32_t sample_rate, uint8_t channels, int32_t kilobits_per_second);

    bool Write(const float* interleaved, int64_t frames) override;
    bool Flush() override;

    // Times are counted in samples. The first packet may lie before 0, because encoders need a start.
    bool GetPacket(EncodedPacket& packet) override;

private:
    struct Parts;

    bool EncodeNextFrame();

    const std::unique_ptr<Parts> m;
};
