/*
 * Decodes MPEG layer III frames into interleaved float samples. DecodeFrame puts a frame's data
 * behind the bytes it needs of earlier ones, then takes each granule along one path: prefix codes
 * to values, scaling, stereo, reordering and alias reduction, the inverse cosine transform, and at
 * last the synthesis. Cosines, weights and gains come from one Tables object, built on first use
 * and shared by the decoders. Between frames a decoder keeps the stored data, the second half of
 * each transform in rest, and the state of the synthesis, so the order of the frames matters.
 */
#include "audioformats/mp3_decoder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

// The side information has at most 9 bits for this distance in bytes.
constexpr int kMostFromBefore = 511;
// 320 kbit/s at 32 kHz need 144 * 320000 / 32000 = 1440 bytes, and padding adds one.
constexpr int kLargestFrame = 1441;
constexpr double kPi = std::numbers::pi;
constexpr float kHalfPower = float(1 / std::numbers::sqrt2);

struct Tables {
    static constexpr int kQuarter = 9;
    static constexpr int kGainOffset = 400; // the smallest gain is 2^-100

    // A value of 15 can have 13 extra bits: 15 + 8191 = 8206 is the last index.
    float power[8207];            // x^(4/3)
    // Index 400 is a gain of 1, 404 doubles and 396 halves.
    float gain[kGainOffset + 64]; // in quarters of a doubling
    float alias[8][2];

    // What a line adds to each sample of a band. Of long blocks only every other quarter is here: the one behind it is
    // its mirror image, with the sign turned in the first half.
    float long_transform[2][kQuarter][18];
    // Row 2 is not filled, as short blocks have their weights inside short_transform.
    // TransformLong must not be called with that type.
    float weights[4][36]; // of the samples, by block type
    float short_transform[12][6];

    Tables()
    {
        for (int i = 0; i < int(std::size(power)); i++)
            power[i] = float(std::pow(i, 4. / 3));
        for (int i = 0; i < int(std::size(gain)); i++)
            gain[i] = float(std::exp2((i - kGainOffset) / 4.));
        // Each pair is divided by its length, so its squares add up to 1 and the step in
        // SplitIntoBands is a rotation, which keeps the energy.
        constexpr double kAlias[] = {-0.6, -0.535, -0.33, -0.185, -0.095, -0.041, -0.0142, -0.0037};
        for (int i = 0; i < 8; i++) {
            const double length = std::sqrt(1 + kAlias[i] * kAlias[i]);
            alias[i][0] = float(1 / length);
            alias[i][1] = float(kAlias[i] / length);
        }
        // The rows are samples 0 to 8 and 18 to 26 of the 36. TransformLong gets 17 down to 9 and
        // 35 down to 27 from them.
        for (int half = 0; half < 2; half++) {
            for (int i = 0; i < kQuarter; i++) {
                for (int line = 0; line < 18; line++)
                    long_transform[half][i][line] = Cosine(36, 18 * half + i, line);
            }
        }
        for (int sample = 0; sample < 36; sample++) {
            for (int type : {0, 1, 3})
                weights[type][sample] = float(Weight(type, sample));
        }
        // All short blocks have the same weights, so these are multiplied in here once.
        for (int sample = 0; sample < 12; sample++) {
            for (int line = 0; line < 6; line++)
                short_transform[sample][line] = float(std::sin(kPi / 12 * (sample + 0.5))) * Cosine(12, sample, line);
        }
    }

    static float Cosine(int samples, int sample, int line)
    {
        return float(std::cos(kPi / (2 * samples) * (2 * sample + 1 + samples / 2) * (2 * line + 1)));
    }

    // Of the samples of a long block; one beside short blocks is steeper on that side.
    static double Weight(int type, int sample)
    {
        // Counted from the edge beside the short blocks: the start for type 3, the end for type 1.
        const int from_end = type == 3 ? sample : 35 - sample;
        if (type == 0 || from_end >= 18)
            return std::sin(kPi / 36 * (sample + 0.5));
        // Six samples of silence, six of a short block's slope, then full weight. For type 1,
        // sample 32 is 3 from the end and gets 0, sample 25 is 10 from it and gets sin(pi / 12 *
        // 4.5), and sample 20 gets 1.
        return from_end < 6 ? 0 : from_end < 12 ? std::sin(kPi / 12 * (from_end - 6 + 0.5)) : 1;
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

// Looks at the bits once for as many values as one code has: at most 19 bits, two signs, and twice 13 for large values.
class ValueReader {
public:
    explicit ValueReader(const LBitReader& bits) : m_bits(bits.PeekMost()) {}

    int Symbol(const LMP3CodeBook& book)
    {
        // The length is in the high byte: 0x0312 uses 3 bits and gives the symbol 0x12, a pair of
        // 1 and 2.
        const uint16_t code = book.Find(m_bits);
        Skip(code >> 8);
        return code & 0xFF;
    }

    int Number(int bits)
    {
        // Shifted in two steps, because with 0 bits a single shift would be by 64, which is
        // undefined. This way the result is 0.
        const auto number = int(m_bits >> 1 >> (63 - bits));
        Skip(bits);
        return number;
    }

    // Its sign is the next bit, but 0 has none. Without a branch, as nobody can foresee them.
    float WithSign(float value, bool has_sign)
    {
        // The next bit lands where a float has its sign. A value of 0 may become -0 from a bit
        // that belongs to the next code, which does no harm: it still compares equal to 0.
        constexpr uint32_t kSign = 0x80000000;
        const auto sign = uint32_t(m_bits >> 32) & kSign;
        Skip(has_sign);
        return std::bit_cast<float>(std::bit_cast<uint32_t>(value) | sign);
    }

    int Used() const { return m_used; }

private:
    void Skip(int count)
    {
        m_bits <<= count;
        m_used += count;
    }

    uint64_t m_bits;
    int m_used = 0;
};

void ReadPair(LBitReader& bits, const LMP3SpectrumCode& code, const Tables& tables, float* out)
{
    constexpr int kLarge = 15;
    ValueReader reader(bits);
    const int symbol = reader.Symbol(*code.book);
    // The high half of the symbol comes first. Extra bits stand before the sign, and both before
    // anything of the second value: 0xF2 is a large value with its extra bits and sign, then a 2
    // with its sign.
    for (int value : {symbol >> 4, symbol & 15}) {
        if (value == kLarge)
            value += reader.Number(code.extra_bits);
        *out++ = reader.WithSign(tables.power[value], value != 0);
    }
    bits.Skip(reader.Used());
}

void ReadQuad(LBitReader& bits, const LMP3CodeBook& book, float* out)
{
    ValueReader reader(bits);
    const int symbol = reader.Symbol(book);
    // The highest of the four bits is the first line: symbol 1010 gives 1, 0, 1, 0 and is followed
    // by two signs.
    for (int i = 3; i >= 0; i--) {
        const int value = symbol >> i & 1;
        *out++ = reader.WithSign(float(value), value != 0);
    }
    bits.Skip(reader.Used());
}

// The values before they are scaled. Returns behind the last one that may not be 0.
int ReadValues(LBitReader& bits, const LMP3SideInfo& info, int end, float* spectrum)
{
    const Tables& tables = GetTables();
    const LMP3CodeBooks& books = LMP3CodeBooks::Get();
    int line = 0;
    for (int region = 0; region < 3; region++) {
        // The regions may reach further than the pairs do, so big_values cuts them off.
        const int region_end = std::min(info.region_end[region], info.big_values);
        const LMP3SpectrumCode code = books.spectrum[info.code[region]];
        // A pair that begins before the end may run past it; ReadGranule sets the position right
        // afterwards.
        for (; code.book && line < region_end && bits.Position() < end; line += 2)
            ReadPair(bits, code, tables, spectrum + line);
        // Reached without a book, which takes no bits, or when the bits ran out early.
        for (; line < region_end; line++)
            spectrum[line] = 0;
    }
    // The number of quads isn't stored: they go on until the channel's bits are used up or fewer
    // than four lines are left.
    while (line <= kMP3Lines - 4 && bits.Position() < end) {
        ReadQuad(bits, books.quads[info.quad_book], spectrum + line);
        // The line isn't moved on, so the fill below overwrites these four values.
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
        // In quarters of a doubling, so a step of a factor is 2^-0.5, or 2^-1 when coarse. A
        // global_gain of 210 with a factor of 3 and fine steps gives -6, a scale of 2^-1.5 or
        // about 0.35.
        gain -= factor * (info.has_coarse_scale ? 4 : 2);
        const float scale = tables.gain[gain + Tables::kGainOffset];
        for (int line = band.start; line < band.end; line++)
            spectrum[line] *= scale;
    }
}

// A rotation by 45 degrees: a middle of 1 without a side becomes 0.707 in both channels.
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
        // Places go from right to left: 0 is only right, 3 has a ratio of 1 and gives each channel
        // half. At 6 the tangent has no finite value, so that place is answered directly.
        const double ratio = std::tan(place * kPi / 12);
        return place == 6 ? Loudness{1, 0} : Loudness{float(ratio / (1 + ratio)), float(1 / (1 + ratio))};
    }
    // Odd places make the left channel softer, even ones the right. The division drops the
    // remainder, so 1 and 2 are both one step, 2^-0.25 or 2^-0.5, and 0 leaves both at 1.
    const auto softer = float(std::exp2((place + 1) / 2 * (is_fine ? -0.25 : -0.5)));
    return place % 2 ? Loudness{softer, 1} : Loudness{1, softer};
}

constexpr int kBands = 32;
using Lines = float[18][kBands];   // of the spectrum
using Samples = float[36][kBands]; // the second half of them is for the next granule

// The bands go through the same sums, so several do at once.
using SomeBands = float __attribute__((vector_size(16)));
// Has to divide kBands, as the loops have no remainder to deal with.
constexpr int kAtOnce = 4;

template<int count>
SomeBands SumOfProducts(const float (&factors)[count], const SomeBands* lines, int step = 1)
{
    SomeBands sum{};
    for (int i = 0; i < count; i++)
        sum += factors[i] * lines[i * step];
    return sum;
}

void Store(const SomeBands& bands, float* to)
{
    // A plain float array needn't have the alignment of the vector type, so it is copied and not
    // assigned through a cast pointer.
    memcpy(to, &bands, sizeof bands);
}

void TransformLong(int block_type, const Lines& lines, Samples& samples)
{
    const Tables& tables = GetTables();
    const float* const weights = tables.weights[block_type];
    for (int band = 0; band < kBands; band += kAtOnce) {
        SomeBands from[18];
        for (int line = 0; line < 18; line++)
            memcpy(&from[line], &lines[line][band], sizeof(SomeBands));
        // Two sums give four samples: 17 - i is the negative of i, and 35 - i equals 18 + i. The
        // weights aren't symmetric for types 1 and 3, so each sample takes its own.
        for (int i = 0; i < Tables::kQuarter; i++) {
            const SomeBands first = SumOfProducts(tables.long_transform[0][i], from);
            const SomeBands second = SumOfProducts(tables.long_transform[1][i], from);
            Store(first * weights[i], &samples[i][band]);
            Store(first * -weights[17 - i], &samples[17 - i][band]);
            Store(second * weights[18 + i], &samples[18 + i][band]);
            Store(second * weights[35 - i], &samples[35 - i][band]);
        }
    }
}

// Three blocks, each of which overlaps with the next one.
void TransformShort(const Lines& lines, Samples& samples)
{
    const Tables& tables = GetTables();
    for (int band = 0; band < kBands; band += kAtOnce) {
        SomeBands from[18], to[36]{};
        for (int line = 0; line < 18; line++)
            memcpy(&from[line], &lines[line][band], sizeof(SomeBands));
        // The blocks fill samples 6 to 17, 12 to 23 and 18 to 29. They are added up, so the sums
        // have to start at 0, and six samples at each end stay 0.
        for (int window = 0; window < 3; window++) {
            for (int i = 0; i < 12; i++)
                to[6 + 6 * window + i] += SumOfProducts(tables.short_transform[i], from + window, 3);
        }
        for (int sample = 0; sample < 36; sample++)
            Store(to[sample], &samples[sample][band]);
    }
}

} // namespace

// The orders are made from m_scale_bands, which therefore has to be declared before them. The
// number of channels is fixed here, and the headers given to DecodeFrame have to agree with it.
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
    // With nothing stored, frames that need earlier data count as incomplete until enough has come
    // in again.
    m_data_size = 0;
    for (Channel& channel : m_channels)
        channel = {};
    m_synthesis.Reset();
}

// Puts the frame's data behind what it needs of earlier ones.
bool LMP3DecoderState::TakeData(std::span<const uint8_t> data, int bytes_from_before)
{
    // Has to be asked before the size changes. With 300 bytes stored and 100 needed, the last 100
    // move to the front and the new data follows. If too few are there, the data is still kept for
    // later frames.
    const bool is_complete = m_data_size >= bytes_from_before;
    const int kept = std::min(m_data_size, bytes_from_before);
    memmove(m_data.data(), m_data.data() + m_data_size - kept, kept);
    std::ranges::copy(data, m_data.begin() + kept);
    m_data_size = kept + int(data.size());
    // The reader looks ahead of its position, and must find zeros there instead of bytes of an
    // older frame.
    std::fill_n(m_data.begin() + m_data_size, LBitReader::kReadAhead, uint8_t(0));
    return is_complete;
}

bool LMP3DecoderState::DecodeFrame(const LMP3FrameHeader& header, std::span<const uint8_t> bytes, float* out)
{
    const int info_start = header.SideInfoStart();
    const int data_start = info_start + header.SideInfoSize();
    // A copy with room behind it, so that reading ahead stays inside the array even when the frame
    // ends here.
    uint8_t info_bytes[32 + LBitReader::kReadAhead] = {};
    LMP3FrameInfo frame{};
    bool is_complete = false;
    if (int(bytes.size()) >= data_start) {
        std::copy_n(bytes.begin() + info_start, header.SideInfoSize(), info_bytes);
        frame = LReadMP3SideInfo(header, info_bytes, m_scale_bands);
        is_complete = TakeData(bytes.subspan(data_start), frame.bytes_from_before);
    }

    // The kept bytes are at the front, so the frame's first granule starts at bit 0. All granules
    // and channels read on with this one reader.
    LBitReader bits(m_data.data());
    for (int granule = 0; granule < header.Granules(); granule++) {
        if (is_complete) {
            ReadGranule(header, frame, granule, bits);
        } else {
            // The silent spectrum still goes through the steps below, which give out what the last
            // granule left in rest.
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
        // The length covers the scale factors and the values. It is cut to what is stored, so a
        // wrong one can't lead behind the data.
        const int end = std::min(bits.Position() + info.data_bits, 8 * m_data_size);
        LReadMP3ScaleFactors(bits, header, frame, granule, i, channel.factors);
        used = std::max(used, ReadValues(bits, info, end, channel.spectrum));
        Scale(info, m_scale_bands.Of(info), channel.factors, channel.spectrum);
        // Skips padding, or goes back after a code that ran too far, so that the next channel
        // starts at its own bits.
        bits.SetPosition(end);
    }
    // Needs both channels scaled. Intensity comes first, because it deals with middle and side
    // itself, band by band.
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
    // From the highest band down, so that is_empty holds until the first sound is met and not
    // again below it.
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
        // Of 39 short bands, 36 to 38 take the places of 33 to 35, each from its own window.
        const int place = places[is_highest ? i - (band.window < 0 ? 1 : 3) : i];
        const bool is_placed = band.window < 0 ? is_empty[0] && is_empty[1] && is_empty[2] : is_empty[band.window];
        if (is_placed && place != kNoPlace) {
            const Loudness loudness = AtPlace(header, place, info.scale_compression % 2 == 0);
            for (int line = 0; line < count; line++) {
                // The right channel first, while the left one still has its old value.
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
        for (int band = 0; band < kBands; band++) {
            for (int line = 0; line < kSlots; line++)
                lines[line][band] = channel.spectrum[band * kSlots + line];
        }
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
            // Both are read before either is written, as each result needs the two old values.
            const float below = lines[17 - i][band], above = lines[i][band + 1];
            lines[17 - i][band] = below * own - above * other;
            lines[i][band + 1] = above * own + below * other;
        }
    }

    Samples samples;
    if (!is_short)
        TransformLong(info.block_type, lines, samples);
    else
        TransformShort(lines, samples);
    // The lowest bands of a mixed block are long and have the normal weights, whatever the others
    // have. They replace what was computed for them above.
    if (long_bands > 0) {
        Samples low;
        TransformLong(0, lines, low);
        for (int sample = 0; sample < 2 * kSlots; sample++)
            std::copy_n(low[sample], long_bands, samples[sample]);
    }
    for (int sample = 0; sample < kSlots; sample++) {
        const float odd_sign = sample % 2 == 1 ? -1 : 1; // odd bands run backwards
        for (int band = 0; band < kBands; band++) {
            const float sign = band % 2 == 1 ? odd_sign : 1;
            // The first half is completed with what the last granule left; the second half then
            // takes its place in rest for the next one.
            channel.samples[sample][band] = sign * (samples[sample][band] + channel.rest[sample][band]);
        }
        std::ranges::copy(samples[kSlots + sample], channel.rest[sample]);
    }
}
