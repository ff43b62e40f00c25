#include "audioformats/mp3_decoder.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr int kMostFromBefore = 511;
constexpr int kLargestFrame = 1441;
constexpr double kPi = std::numbers::pi;
constexpr float kHalfPower = float(1 / std::numbers::sqrt2);

struct Tables {
    static constexpr int kGainOffset = 400; // the smallest gain is 2^-100

    float power[8207];            // x^(4/3)
    float gain[kGainOffset + 64]; // in quarters of a doubling
    float alias[8][2];
    float windowed_transform[4][36][18]; // by block type: what a line adds to each sample

    Tables()
    {
        for (int i = 0; i < int(std::size(power)); i++)
            power[i] = float(std::pow(i, 4. / 3));
        for (int i = 0; i < int(std::size(gain)); i++)
            gain[i] = float(std::exp2((i - kGainOffset) / 4.));
        constexpr double kAlias[] = {-0.6, -0.535, -0.33, -0.185, -0.095, -0.041, -0.0142, -0.0037};
        for (int i = 0; i < 8; i++) {
            const double length = std::sqrt(1 + kAlias[i] * kAlias[i]);
            alias[i][0] = float(1 / length);
            alias[i][1] = float(kAlias[i] / length);
        }
        for (int type : {0, 1, 3})
            FillLong(type);
        FillShort();
    }

    // Of the samples of a long block; one beside short blocks is steeper on that side.
    static double Weight(int type, int sample)
    {
        const int from_end = type == 3 ? sample : 35 - sample;
        if (type == 0 || from_end >= 18)
            return std::sin(kPi / 36 * (sample + 0.5));
        return from_end < 6 ? 0 : from_end < 12 ? std::sin(kPi / 12 * (from_end - 6 + 0.5)) : 1;
    }

    void FillLong(int type)
    {
        for (int sample = 0; sample < 36; sample++) {
            for (int line = 0; line < 18; line++) {
                windowed_transform[type][sample][line] =
                    float(Weight(type, sample) * std::cos(kPi / 72 * (2 * sample + 1 + 18) * (2 * line + 1)));
            }
        }
    }

    void FillShort()
    {
        std::fill_n(&windowed_transform[2][0][0], 36 * 18, 0.f);
        for (int window = 0; window < 3; window++) {
            for (int sample = 0; sample < 12; sample++) {
                for (int line = 0; line < 6; line++) {
                    windowed_transform[2][6 + 6 * window + sample][3 * line + window] =
                        float(std::sin(kPi / 12 * (sample + 0.5)) *
                              std::cos(kPi / 24 * (2 * sample + 1 + 6) * (2 * line + 1)));
                }
            }
        }
    }
};

const Tables& GetTables()
{
    static const Tables tables;
    return tables;
}

std::vector<uint16_t> RisingOrder(const std::vector<LMP3ScaleBand>& bands)
{
    std::vector<uint16_t> order;
    for (const LMP3ScaleBand& band : bands) {
        const int width = band.end - band.start;
        for (int i = 0; i < width; i++) {
            const int first = band.start - band.window * width; // of all three blocks
            order.push_back(uint16_t(band.window < 0 ? band.start + i : first + 3 * i + band.window));
        }
    }
    return order;
}

float ReadValue(LBitReader& bits, int value, int extra_bits, const Tables& tables)
{
    if (value == 0)
        return 0;
    if (value == 15)
        value += bits.Read(extra_bits);
    return bits.Read(1) ? -tables.power[value] : tables.power[value];
}

// The values before they are scaled. Returns behind the last one that may not be 0.
int ReadValues(LBitReader& bits, const LMP3SideInfo& info, int end, float* spectrum)
{
    const Tables& tables = GetTables();
    const LMP3CodeBooks& books = LMP3CodeBooks::Get();
    int line = 0;
    for (int region = 0; region < 3; region++) {
        const int region_end = std::min(info.region_end[region], info.big_values);
        const LMP3SpectrumCode& code = books.spectrum[info.code[region]];
        while (code.book && line < region_end && bits.Position() < end) {
            const uint8_t values = code.book->Read(bits);
            spectrum[line++] = ReadValue(bits, values >> 4, code.extra_bits, tables);
            spectrum[line++] = ReadValue(bits, values & 15, code.extra_bits, tables);
        }
        for (; line < region_end; line++)
            spectrum[line] = 0;
    }
    const LMP3CodeBook& quads = books.quads[info.quad_book];
    while (line <= kMP3Lines - 4 && bits.Position() < end) {
        const uint8_t values = quads.Read(bits);
        for (int i = 0; i < 4; i++)
            spectrum[line + i] = values >> (3 - i) & 1 ? (bits.Read(1) ? -1.f : 1.f) : 0.f;
        if (bits.Position() > end)
            break; // the rest of a byte, no values
        line += 4;
    }
    std::fill(spectrum + line, spectrum + kMP3Lines, 0.f);
    return line;
}

void Scale(const LMP3SideInfo& info, const std::vector<LMP3ScaleBand>& bands, const int* factors, float* spectrum)
{
    constexpr int kPreemphasis[22] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 3, 3, 3, 2, 0};
    constexpr int kUnit = 210;
    const Tables& tables = GetTables();
    for (size_t i = 0; i < bands.size(); i++) {
        const LMP3ScaleBand& band = bands[i];
        int factor = factors[i];
        int gain = info.global_gain - kUnit;
        if (band.window >= 0)
            gain -= 8 * info.subblock_gain[band.window];
        else if (info.has_preemphasis)
            factor += kPreemphasis[i];
        gain -= factor * (info.has_coarse_scale ? 4 : 2);
        const float scale = tables.gain[gain + Tables::kGainOffset];
        for (int line = band.start; line < band.end; line++)
            spectrum[line] *= scale;
    }
}

void FromMiddleAndSide(float* left, float* right, int count)
{
    for (int i = 0; i < count; i++) {
        const float middle = left[i] * kHalfPower, side = right[i] * kHalfPower;
        left[i] = middle + side;
        right[i] = middle - side;
    }
}

struct Loudness {
    float left, right;
};

Loudness AtPlace(const LMP3FrameHeader& header, int place, bool is_fine)
{
    if (header.version == 0) {
        const double ratio = std::tan(place * kPi / 12);
        return place == 6 ? Loudness{1, 0} : Loudness{float(ratio / (1 + ratio)), float(1 / (1 + ratio))};
    }
    const auto softer = float(std::exp2((place + 1) / 2 * (is_fine ? -0.25 : -0.5)));
    return place % 2 ? Loudness{softer, 1} : Loudness{1, softer};
}

} // namespace

LMP3DecoderState::LMP3DecoderState(const LMP3FrameHeader& kind)
    : m_scale_bands(kind)
    , m_short_order(RisingOrder(m_scale_bands.short_bands))
    , m_mixed_order(RisingOrder(m_scale_bands.mixed_bands))
    , m_data(kMostFromBefore + kLargestFrame + LBitReader::kReadAhead)
    , m_channels(kind.Channels())
{
}

void LMP3DecoderState::ResetDecoder()
{
    m_data_size = 0;
    for (Channel& channel : m_channels)
        channel = {};
    m_synthesis.Reset();
}

// Puts the frame's data behind what it needs of earlier ones.
bool LMP3DecoderState::TakeData(std::span<const uint8_t> data, int bytes_from_before)
{
    const bool is_complete = m_data_size >= bytes_from_before;
    const int kept = std::min(m_data_size, bytes_from_before);
    memmove(m_data.data(), m_data.data() + m_data_size - kept, kept);
    std::ranges::copy(data, m_data.begin() + kept);
    m_data_size = kept + int(data.size());
    std::fill_n(m_data.begin() + m_data_size, LBitReader::kReadAhead, uint8_t(0));
    return is_complete;
}

bool LMP3DecoderState::DecodeFrame(const LMP3FrameHeader& header, std::span<const uint8_t> bytes, float* out)
{
    const int info_start = header.SideInfoStart();
    const int data_start = info_start + header.SideInfoSize();
    uint8_t info_bytes[32 + LBitReader::kReadAhead] = {};
    LMP3FrameInfo frame{};
    bool is_complete = false;
    if (int(bytes.size()) >= data_start) {
        std::copy_n(bytes.begin() + info_start, header.SideInfoSize(), info_bytes);
        frame = LReadMP3SideInfo(header, info_bytes, m_scale_bands);
        is_complete = TakeData(bytes.subspan(data_start), frame.bytes_from_before);
    }

    LBitReader bits(m_data.data());
    for (int granule = 0; granule < header.Granules(); granule++) {
        if (is_complete) {
            ReadGranule(header, frame, granule, bits);
        } else {
            for (Channel& channel : m_channels)
                std::ranges::fill(channel.spectrum, 0.f);
        }
        for (size_t i = 0; i < m_channels.size(); i++)
            SplitIntoBands(frame.parts[granule][i], m_channels[i]);
        for (int slot = 0; slot < kSlots; slot++, out += kBands * m_channels.size())
            m_synthesis.Add(
                m_channels[0].samples[slot], m_channels.size() > 1 ? m_channels[1].samples[slot] : nullptr, out);
    }
    return is_complete;
}

void LMP3DecoderState::ReadGranule(
    const LMP3FrameHeader& header, const LMP3FrameInfo& frame, int granule, LBitReader& bits)
{
    int used = 0;
    for (int i = 0; i < int(m_channels.size()); i++) {
        const LMP3SideInfo& info = frame.parts[granule][i];
        Channel& channel = m_channels[i];
        const int end = std::min(bits.Position() + info.data_bits, 8 * m_data_size);
        LReadMP3ScaleFactors(bits, header, frame, granule, i, channel.factors);
        used = std::max(used, ReadValues(bits, info, end, channel.spectrum));
        Scale(info, m_scale_bands.Of(info), channel.factors, channel.spectrum);
        bits.SetPosition(end);
    }
    if (m_channels.size() == 2 && header.HasIntensityStereo())
        PlaceBetweenChannels(header, frame.parts[granule][1]);
    else if (m_channels.size() == 2 && header.HasMiddleAndSide())
        FromMiddleAndSide(m_channels[0].spectrum, m_channels[1].spectrum, used);
}

// Intensity stereo: where the right channel has nothing any more, both come from the left one, and the factors tell how
// loud.
void LMP3DecoderState::PlaceBetweenChannels(const LMP3FrameHeader& header, const LMP3SideInfo& info)
{
    constexpr int kNoPlace = 7;
    const std::vector<LMP3ScaleBand>& bands = m_scale_bands.Of(info);
    const int* const places = m_channels[1].factors;
    bool is_empty[3] = {true, true, true}; // from here on, in each of three short blocks
    for (int i = int(bands.size()) - 1; i >= 0; i--) {
        const LMP3ScaleBand& band = bands[i];
        float* const left = m_channels[0].spectrum + band.start;
        float* const right = m_channels[1].spectrum + band.start;
        const int count = band.end - band.start;
        const bool has_sound = std::any_of(right, right + count, [](float value) { return value != 0; });
        for (int window = 0; window < 3; window++)
            is_empty[window] = is_empty[window] && !(has_sound && (band.window < 0 || band.window == window));

        // The highest band has no factor, so it lies where the one below it does.
        const bool is_highest = band.end == kMP3Lines || (band.window >= 0 && i + 3 >= int(bands.size()));
        const int place = places[is_highest ? i - (band.window < 0 ? 1 : 3) : i];
        const bool is_placed = band.window < 0 ? is_empty[0] && is_empty[1] && is_empty[2] : is_empty[band.window];
        if (is_placed && place != kNoPlace) {
            const Loudness loudness = AtPlace(header, place, info.scale_compression % 2 == 0);
            for (int line = 0; line < count; line++) {
                right[line] = left[line] * loudness.right;
                left[line] *= loudness.left;
            }
        } else if (header.HasMiddleAndSide()) {
            FromMiddleAndSide(left, right, count);
        }
    }
}

// From the spectrum to the samples of 32 frequency bands.
void LMP3DecoderState::SplitIntoBands(const LMP3SideInfo& info, Channel& channel) const
{
    const Tables& tables = GetTables();
    const bool is_short = info.block_type == 2;
    const int long_bands = info.is_mixed ? m_scale_bands.long_lines_of_mixed / kSlots : 0;

    Bands lines;
    if (!is_short) {
        for (int line = 0; line < kMP3Lines; line++)
            lines[line % kSlots][line / kSlots] = channel.spectrum[line];
    } else {
        const std::vector<uint16_t>& order = info.is_mixed ? m_mixed_order : m_short_order;
        for (int line = 0; line < kMP3Lines; line++)
            lines[order[line] % kSlots][order[line] / kSlots] = channel.spectrum[line];
    }

    // Neighbouring bands of long blocks overlap.
    const int borders = is_short ? std::max(long_bands - 1, 0) : kBands - 1;
    for (int i = 0; i < 8; i++) {
        const auto [own, other] = tables.alias[i];
        for (int band = 0; band < borders; band++) {
            const float below = lines[17 - i][band], above = lines[i][band + 1];
            lines[17 - i][band] = below * own - above * other;
            lines[i][band + 1] = above * own + below * other;
        }
    }

    for (int sample = 0; sample < 36; sample++) {
        float sum[kBands] = {};
        for (int line = 0; line < kSlots; line++) {
            const float weight = tables.windowed_transform[info.block_type][sample][line];
            for (int band = 0; band < kBands; band++)
                sum[band] += weight * lines[line][band];
        }
        for (int band = 0; band < long_bands; band++) {
            sum[band] = 0;
            for (int line = 0; line < kSlots; line++)
                sum[band] += tables.windowed_transform[0][sample][line] * lines[line][band];
        }
        if (sample >= kSlots) {
            std::ranges::copy(sum, channel.rest[sample - kSlots]);
            continue;
        }
        float* const samples = channel.samples[sample];
        for (int band = 0; band < kBands; band++)
            samples[band] = sum[band] + channel.rest[sample][band];
        for (int band = 1; sample % 2 == 1 && band < kBands; band += 2)
            samples[band] = -samples[band]; // odd bands run backwards
    }
}
