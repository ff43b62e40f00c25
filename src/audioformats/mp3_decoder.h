#pragma once

#include "audioformats/mp3_side_info.h"
#include "audioformats/mp3_synthesis.h"

#include <cstdint>
#include <span>
#include <vector>

// Turns the frames of one stream into samples. A frame may have data in the ones before it, so they are given one after
// the other; after a jump the first ones only prepare the rest.
class LMP3DecoderState {
public:
    explicit LMP3DecoderState(const LMP3FrameHeader& kind);

    // Always gives the frame's samples, interleaved. False when data of earlier frames is missing: what those have left
    // fades away then.
    bool DecodeFrame(const LMP3FrameHeader& header, std::span<const uint8_t> frame, float* out);

    void ResetDecoder(); // before frames from another place

private:
    static constexpr int kBands = 32;
    static constexpr int kSlots = 18; // samples of each band

    using Bands = float[kSlots][kBands];

    struct Channel {
        int factors[39] = {};
        float spectrum[kMP3Lines] = {};
        Bands rest = {}; // what a granule adds to the next one
        Bands samples = {};
    };

    bool TakeData(std::span<const uint8_t> data, int bytes_from_before);
    void ReadGranule(const LMP3FrameHeader& header, const LMP3FrameInfo& frame, int granule, LBitReader& bits);
    void PlaceBetweenChannels(const LMP3FrameHeader& header, const LMP3SideInfo& info);
    void SplitIntoBands(const LMP3SideInfo& info, Channel& channel) const;

    LMP3ScaleBands m_scale_bands;
    std::vector<uint16_t> m_short_order, m_mixed_order; // where a line of short blocks goes, so that all rise together
    std::vector<uint8_t> m_data;                        // of this frame, and what later ones may need
    int m_data_size = 0;
    std::vector<Channel> m_channels;
    LMP3Synthesis m_synthesis;
};
