#include "audioformats/mp3_side_info.h"

#include <algorithm>

namespace {

// Where the bands of long and short blocks begin, for 44100, 48000 and 32000 Hz, then for the halves of these rates.
// Rates below are divided like 16000 Hz, but for 8000.
constexpr int kLongBands[7][23] = {
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 52, 62, 74, 90, 110, 134, 162, 196, 238, 288, 342, 418, 576},
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 42, 50, 60, 72, 88, 106, 128, 156, 190, 230, 276, 330, 384, 576},
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 54, 66, 82, 102, 126, 156, 194, 240, 296, 364, 448, 550, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 114, 136, 162, 194, 232, 278, 332, 394, 464, 540, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 12, 24, 36, 48, 60, 72, 88, 108, 132, 160, 192, 232, 280, 336, 400, 476, 566, 568, 570, 572, 574, 576},
};
constexpr int kShortBands[7][14] = {
    {0, 4, 8, 12, 16, 22, 30, 40, 52, 66, 84, 106, 136, 192},
    {0, 4, 8, 12, 16, 22, 28, 38, 50, 64, 80, 100, 126, 192},
    {0, 4, 8, 12, 16, 22, 30, 42, 58, 78, 104, 138, 180, 192},
    {0, 4, 8, 12, 18, 24, 32, 42, 56, 74, 100, 132, 174, 192},
    {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 136, 180, 192},
    {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192},
    {0, 8, 16, 24, 36, 52, 72, 96, 124, 160, 162, 164, 166, 192},
};
constexpr int kFirstShortOfMixed = 3;

int RowOf(const LMP3FrameHeader& kind)
{
    if (kind.version < 2)
        return 3 * kind.version + kind.sample_rate_index;
    return kind.sample_rate_index == 2 ? 6 : 5;
}

void AddShortBands(const int* starts, int first, std::vector<LMP3ScaleBand>& bands)
{
    for (int band = first; band < 13; band++) {
        const int width = starts[band + 1] - starts[band];
        for (int window = 0; window < 3; window++) {
            const int start = 3 * starts[band] + window * width;
            bands.push_back({start, start + width, window});
        }
    }
}

void ReadRegions(LBitReader& bits, LMP3SideInfo& info, const LMP3ScaleBands& bands)
{
    info.block_type = 0;
    info.is_mixed = false;
    std::ranges::fill(info.subblock_gain, 0);
    std::ranges::fill(info.region_end, kMP3Lines);
    const std::vector<LMP3ScaleBand>& long_bands = bands.long_bands;
    if (bits.Read(1)) {
        info.block_type = bits.Read(2);
        info.is_mixed = bits.Read(1);
        for (int region = 0; region < 2; region++)
            info.code[region] = bits.Read(5);
        info.code[2] = 0;
        for (int& gain : info.subblock_gain)
            gain = bits.Read(3);
        info.region_end[0] = info.block_type == 2 ? bands.short_bands[3 * kFirstShortOfMixed].start : long_bands[7].end;
        return;
    }
    for (int& code : info.code)
        code = bits.Read(5);
    // Damage may name bands that there aren't.
    const int last = int(long_bands.size()) - 1;
    const int first_region = bits.Read(4);
    const int second_region = first_region + 1 + bits.Read(3);
    info.region_end[0] = long_bands[std::min(first_region, last)].end;
    info.region_end[1] = long_bands[std::min(second_region, last)].end;
}

// MPEG-1: two widths, each for about half of the bands.
void ReadLargeFactors(LBitReader& bits, const LMP3SideInfo& info, uint8_t shared, int* factors)
{
    constexpr int kWidths[2][16] = {
        {0, 0, 0, 0, 3, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4}, {0, 1, 2, 3, 0, 1, 2, 3, 1, 2, 3, 1, 2, 3, 2, 3}};
    const int low = kWidths[0][info.scale_compression], high = kWidths[1][info.scale_compression];

    if (info.block_type == 2) {
        const int low_count = info.is_mixed ? 17 : 18;
        for (int i = 0; i < low_count + 18; i++)
            factors[i] = bits.Read(i < low_count ? low : high);
        std::fill_n(factors + low_count + 18, 3, 0);
        return;
    }
    constexpr int kGroups[] = {0, 6, 11, 16, 21};
    for (int group = 0; group < 4; group++) {
        if (shared >> (3 - group) & 1)
            continue;
        for (int i = kGroups[group]; i < kGroups[group + 1]; i++)
            factors[i] = bits.Read(group < 2 ? low : high);
    }
    factors[21] = 0;
}

// MPEG-2: four widths, each for so many bands.
void ReadSmallFactors(LBitReader& bits, const LMP3SideInfo& info, bool are_places, int* factors)
{
    // By the kind of compression, then long, short and mixed blocks.
    constexpr int kCounts[6][3][4] = {
        {{6, 5, 5, 5}, {9, 9, 9, 9}, {6, 9, 9, 9}},
        {{6, 5, 7, 3}, {9, 9, 12, 6}, {6, 9, 12, 6}},
        {{11, 10, 0, 0}, {18, 18, 0, 0}, {15, 18, 0, 0}},
        {{7, 7, 7, 0}, {12, 12, 12, 0}, {6, 15, 12, 0}},
        {{6, 6, 6, 3}, {12, 9, 9, 6}, {6, 12, 9, 6}},
        {{8, 8, 5, 0}, {15, 12, 9, 0}, {6, 18, 9, 0}},
    };
    struct Kind {
        int end;        // the compressions below it are of this kind
        int divisor[4]; // the widths are the digits of a number, each with a base of its own
    };
    constexpr Kind kKinds[6] = {{400, {5, 5, 4, 4}}, {500, {5, 5, 4, 1}}, {512, {4, 3, 1, 1}}, {180, {5, 6, 6, 1}},
        {244, {4, 4, 4, 1}}, {256, {4, 3, 1, 1}}};

    int rest = are_places ? info.scale_compression / 2 : info.scale_compression;
    int kind = are_places ? 3 : 0;
    int start = 0;
    while (rest >= kKinds[kind].end)
        start = kKinds[kind++].end;
    rest -= start;
    int widths[4];
    for (int i = 3; i >= 0; i--) {
        widths[i] = rest % kKinds[kind].divisor[i];
        rest /= kKinds[kind].divisor[i];
    }
    for (int i = 0; i < 4; i++) {
        for (int count = kCounts[kind][info.block_type != 2 ? 0 : info.is_mixed ? 2 : 1][i]; count > 0; count--)
            *factors++ = bits.Read(widths[i]);
    }
    std::fill_n(factors, 3, 0);
}

} // namespace

LMP3ScaleBands::LMP3ScaleBands(const LMP3FrameHeader& kind)
{
    const int* const long_starts = kLongBands[RowOf(kind)];
    const int* const short_starts = kShortBands[RowOf(kind)];
    for (int band = 0; band < 22; band++)
        long_bands.push_back({long_starts[band], long_starts[band + 1], -1});
    AddShortBands(short_starts, 0, short_bands);
    long_lines_of_mixed = 3 * short_starts[kFirstShortOfMixed];
    for (const LMP3ScaleBand& band : long_bands) {
        if (band.end <= long_lines_of_mixed)
            mixed_bands.push_back(band);
    }
    AddShortBands(short_starts, kFirstShortOfMixed, mixed_bands);
}

LMP3FrameInfo LReadMP3SideInfo(const LMP3FrameHeader& header, const uint8_t* bytes, const LMP3ScaleBands& bands)
{
    const bool is_large = header.version == 0;
    const int channels = header.Channels();
    LBitReader bits(bytes);
    LMP3FrameInfo frame{};
    frame.bytes_from_before = bits.Read(is_large ? 9 : 8);
    bits.Skip(is_large ? (channels == 1 ? 5 : 3) : channels);
    for (int channel = 0; is_large && channel < channels; channel++)
        frame.shared_scales[channel] = uint8_t(bits.Read(4));

    for (int granule = 0; granule < header.Granules(); granule++) {
        for (int channel = 0; channel < channels; channel++) {
            LMP3SideInfo& info = frame.parts[granule][channel];
            info.data_bits = bits.Read(12);
            info.big_values = std::min(2 * bits.Read(9), kMP3Lines);
            info.global_gain = bits.Read(8);
            info.scale_compression = bits.Read(is_large ? 4 : 9);
            ReadRegions(bits, info, bands);
            const bool has_places = channel == 1 && header.HasIntensityStereo();
            info.has_preemphasis = is_large ? bits.Read(1) : info.scale_compression >= 500 && !has_places;
            info.has_coarse_scale = bits.Read(1);
            info.quad_book = bits.Read(1);
        }
    }
    return frame;
}

void LReadMP3ScaleFactors(
    LBitReader& bits, const LMP3FrameHeader& header, const LMP3FrameInfo& frame, int granule, int channel, int* factors)
{
    const LMP3SideInfo& info = frame.parts[granule][channel];
    const bool are_places = channel == 1 && header.HasIntensityStereo();
    if (header.version == 0)
        ReadLargeFactors(bits, info, granule == 1 ? frame.shared_scales[channel] : 0, factors);
    else
        ReadSmallFactors(bits, info, are_places, factors);
}
