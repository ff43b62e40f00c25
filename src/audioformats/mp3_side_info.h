#pragma once

#include "audioformats/mp3_code_books.h"
#include "audioformats/mp3_frames.h"

#include <vector>

constexpr int kMP3Lines = 576; // of the spectrum of a granule

// How the spectrum of one channel is coded in one granule.
struct LMP3SideInfo {
    int data_bits;
    int big_values; // lines that may be above 1
    int global_gain;
    int scale_compression;
    int block_type; // 2: three short blocks in place of a long one
    bool is_mixed;  // the lowest frequencies have a long block all the same
    int code[3];
    int region_end[3]; // the line up to which such a code holds
    int subblock_gain[3];
    bool has_preemphasis;
    bool has_coarse_scale;
    int quad_book;
};

struct LMP3FrameInfo {
    int bytes_from_before;    // where the data begins: in earlier frames
    LMP3SideInfo parts[2][2]; // by granule and channel
    uint8_t shared_scales[2]; // by channel: groups that the second granule takes from the first, the lowest at the top
};

// Lines with one scale factor.
struct LMP3ScaleBand {
    int start;
    int end;
    int window; // which one of three short blocks, or -1
};

// How a stream divides its spectrum; that depends on its sampling rate.
struct LMP3ScaleBands {
    explicit LMP3ScaleBands(const LMP3FrameHeader& kind);

    const std::vector<LMP3ScaleBand>& Of(const LMP3SideInfo& info) const
    {
        return info.block_type != 2 ? long_bands : info.is_mixed ? mixed_bands : short_bands;
    }

    std::vector<LMP3ScaleBand> long_bands, short_bands, mixed_bands;
    int long_lines_of_mixed;
};

LMP3FrameInfo LReadMP3SideInfo(const LMP3FrameHeader& header, const uint8_t* bytes, const LMP3ScaleBands& bands);

// Reads the factors of one channel, in the order of its bands. Those that a second granule shares stay as they are.
// The right channel of intensity stereo has places between left and right there.
void LReadMP3ScaleFactors(LBitReader& bits, const LMP3FrameHeader& header, const LMP3FrameInfo& frame, int granule,
    int channel, int* factors);
