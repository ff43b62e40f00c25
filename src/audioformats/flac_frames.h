#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// What a FLAC file tells of all its frames.
struct LFlacStreamInfo {
    static constexpr int kSize = 34; // in the file

    int largest_block = 0; // samples of each channel in a frame
    int block_size = 0;    // when frames are numbered, and all but the last have as many; 0: samples are numbered
    int32_t sample_rate = 0;
    int channels = 0;
    int bits_per_sample = 0;
    int64_t length = 0; // 0 when the encoder didn't know it yet
};

// All that is read here has LBitReader::kReadAhead more bytes behind it.
LFlacStreamInfo LParseFlacStreamInfo(const uint8_t* bytes);

struct LFlacFrameHeader {
    enum { kLeftAndSide = 8, kSideAndRight, kMiddleAndSide }; // the side is the difference between left and right

    int64_t start = 0; // place of its first sample in the sound
    int block_size = 0;
    int channel_mode = 0;
    int bits_per_sample = 0;
    int size = 0; // of the header, in bytes
};

// None where no frame of that stream begins.
std::optional<LFlacFrameHeader> LParseFlacFrameHeader(const uint8_t* bytes, const LFlacStreamInfo& stream);

class LFlacDecoder {
public:
    explicit LFlacDecoder(int channels) : m_channels(channels), m_long_channels(channels) {}

    // So many bytes are enough for any frame with this header.
    int64_t LargestFrame(const LFlacFrameHeader& header) const;

    // Writes the samples of all channels. Returns the frame's size in bytes; 0 when it is damaged.
    int DecodeFrame(const LFlacFrameHeader& header, std::span<const uint8_t> bytes, std::vector<float>& out);

private:
    std::vector<std::vector<int32_t>> m_channels;
    std::vector<std::vector<int64_t>> m_long_channels; // the difference between two samples of 32 bits has 33
};
