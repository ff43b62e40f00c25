#pragma once

#include "audioformats/audio_tags.h"
#include "audioformats/mp3_encoder_settings.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Makes an MP3 stream with the LAME library, which is opened on first use ("lame" of LGetComponentPath).
class LMP3Encoder {
public:
    static constexpr int64_t kLargestBlock = 8192; // frames

    // The stream may need another sampling rate, and has two channels at most: the samples have to come like that.
    static int32_t SampleRateFor(const MP3EncoderSettings& settings, int32_t sample_rate);

    // For a file, with its titles; without them the stream is part of something else, such as a film.
    LMP3Encoder(const MP3EncoderSettings& settings, int32_t sample_rate, uint8_t channels, const LAudioTags* titles);
    ~LMP3Encoder();
    LMP3Encoder(const LMP3Encoder&) = delete;
    LMP3Encoder& operator=(const LMP3Encoder&) = delete;

    bool HasFailed() const { return m_has_failed; } // also when LAME isn't there

    // All bytes stay until the next call.
    std::span<const uint8_t> Titles(); // for the start of a file
    std::span<const uint8_t> Encode(const float* interleaved, int64_t frames);
    std::span<const uint8_t> Flush();

    // After all others: what a file has in place of the stream's first frame, to tell players its length. Empty when
    // frames are too small for that.
    std::span<const uint8_t> FirstFrame();

private:
    std::span<const uint8_t> Take(int64_t size);

    void* m_lame = nullptr;
    uint8_t m_channels;
    bool m_has_failed = true;
    std::vector<float> m_pairs;
    std::vector<uint8_t> m_bytes;
};
