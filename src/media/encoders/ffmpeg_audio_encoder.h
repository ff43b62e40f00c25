#pragma once

#include "media/output/encoders.h"

#include <memory>

struct AVCodecContext;

// The sample rate that the encoder knows and that is closest to this one.
int32_t FindKnownSampleRate(const char* encoder, int32_t sample_rate);

// Sound through one of FFmpeg's encoders: "ac3" for DVDs.
class FFmpegAudioEncoder : public LAudioEncoder {
public:
    FFmpegAudioEncoder();
    ~FFmpegAudioEncoder() override;

    bool Open(const char* encoder, const SoundEncoding& wanted, bool has_global_header = false);
    const AVCodecContext* GetCodec() const; // null before

    void BeginWithSilence(int64_t samples); // before the film's own sound, so that its times are less. Before Write

    bool Write(const float* interleaved, int64_t frames) override;
    bool Flush() override;

    // Times are counted in samples. The first packet may lie before 0, because encoders need a start.
    bool GetPacket(EncodedPacket& packet) override;

private:
    struct Parts;

    bool EncodeNextFrame();

    const std::unique_ptr<Parts> m;
};
