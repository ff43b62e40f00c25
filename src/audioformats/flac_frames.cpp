/*
 * Turns the bytes of a FLAC stream into interleaved floats, a frame at a time. The stream info is
 * parsed first, because a frame header may refer to it for the sample size and the numbering. The
 * header then goes with the frame's bytes to LFlacDecoder, which picks 32 or 64 bits for the
 * samples. Decode reads the channels one behind the other from one shared LBitReader, compares the
 * checksum, and only then undoes the stereo coding and writes floats. The decoder's channel
 * buffers are kept from frame to frame.
 */
#include "audioformats/flac_frames.h"

#include "audioformats/bit_reader.h"

#include <algorithm>
#include <array>
#include <bit>
#include <type_traits>

namespace {

// The highest order that a subframe's type can state, and also the count of zeros in front of each
// channel's samples.
constexpr int kMostCoefficients = 32;

// Entry n is what remains of the byte n after its eight bits are divided by the polynomial, whose
// highest bit is left out. For 0x07 entry 1 is 7. Bits that are shifted out at the top stay in the
// int until the cast drops them.
template<class Checksum>
constexpr std::array<Checksum, 256> ChecksumTable(int polynomial)
{
    constexpr int kBits = 8 * sizeof(Checksum);
    std::array<Checksum, 256> table{};
    for (int byte = 0; byte < 256; byte++) {
        int rest = byte << (kBits - 8);
        for (int i = 0; i < 8; i++)
            rest = rest << 1 ^ (rest >> (kBits - 1) & 1 ? polynomial : 0);
        table[byte] = Checksum(rest);
    }
    return table;
}

// Given the header with its checksum byte, this comes to 0 when they agree, because the last step
// then looks up entry 0.
uint8_t HeaderChecksum(std::span<const uint8_t> bytes)
{
    static constexpr auto kTable = ChecksumTable<uint8_t>(0x07);
    uint8_t sum = 0;
    for (const uint8_t byte : bytes)
        sum = kTable[sum ^ byte];
    return sum;
}

// Eight bytes at a time: each table says what a byte does to the sum that far behind it. 0 when the sum at the end of
// the bytes is right.
uint16_t FrameChecksum(std::span<const uint8_t> bytes)
{
    static constexpr auto kTables = [] {
        std::array<std::array<uint16_t, 256>, 8> tables{ChecksumTable<uint16_t>(0x8005)};
        for (int i = 1; i < 8; i++) {
            for (int byte = 0; byte < 256; byte++) {
                const uint16_t nearer = tables[i - 1][byte];
                // Table i is table i - 1 taken one zero byte further, so it has the effect of a
                // byte with i bytes behind it.
                tables[i][byte] = uint16_t(nearer << 8 ^ tables[0][nearer >> 8]);
            }
        }
        return tables;
    }();
    uint16_t sum = 0;
    for (; bytes.size() >= 8; bytes = bytes.subspan(8)) {
        // The sum so far has 16 bits and so touches just the first two of the eight bytes. The
        // first has seven behind it and takes table 7.
        uint16_t next = kTables[7][bytes[0] ^ sum >> 8] ^ kTables[6][bytes[1] ^ (sum & 0xFF)];
        for (int i = 2; i < 8; i++)
            next ^= kTables[7 - i][bytes[i]];
        sum = next;
    }
    for (const uint8_t byte : bytes)
        sum = uint16_t(sum << 8 ^ kTables[0][sum >> 8 ^ byte]);
    return sum;
}

// The number of a frame or a sample is coded like a character of UTF-8, but may be longer.
std::optional<int64_t> ReadNumber(LBitReader& bits)
{
    // The ones at the top of the first byte count the bytes, and none means a single byte. C4 80
    // has two: 4 from the first, shifted by 6, plus 0 gives 256. A single one marks a byte from
    // the middle of a number, and eight are no valid start.
    const auto first = uint8_t(bits.Read(8));
    const int size = std::countl_one(first);
    if (size == 1 || size == 8)
        return {};
    int64_t number = first & 0xFF >> (size + 1);
    for (int i = 1; i < size; i++)
        number = number << 6 | (bits.Read(8) & 0x3F);
    return number;
}

// Codes 2 to 5 give 576 to 4608, codes 8 to 15 give 256 to 32768. Code 0 must be refused before,
// as it would shift by a negative count. Codes 6 and 7 read bytes that stand behind the frame's
// number, so that has to be read first.
int ReadBlockSize(LBitReader& bits, int code)
{
    if (code == 6)
        return bits.Read(8) + 1;
    if (code == 7)
        return bits.Read(16) + 1;
    return code == 1 ? 192 : code < 6 ? 576 << (code - 2) : 256 << (code - 8);
}

// How a sample is guessed from those before it, the nearest first.
struct Prediction {
    // Also the count of samples at the start that are stored as they are.
    int order = 0;
    // The weighted sum is shifted down by so many bits.
    int shift = 0;
    // Just for finding out how wide the sums get; 4 bits hold -8 to 7, enough for the fixed
    // predictions.
    int coefficient_bits = 4;
    std::array<int, kMostCoefficients> coefficients{};
};

// The index is the order. Order 2 goes on in a straight line: after 10 and 13 it guesses 2 * 13 -
// 10 = 16.
constexpr Prediction kFixedPredictions[] = {
    {}, {1, 0, 4, {1}}, {2, 0, 4, {2, -1}}, {3, 0, 4, {3, -3, 1}}, {4, 0, 4, {4, -6, 4, -1}}};

// Adds the guesses to the differences from them. Where samples are damaged, sums overflow: unsigned ones may.
template<class Sum, int kOrder, class Sample>
void AddPrediction(const Prediction& prediction, std::span<Sample> samples)
{
    using Signed = std::make_signed_t<Sum>;
    // The order is rounded up to kOrder, and the coefficients beyond it are zero. The loop still
    // reads the samples that belong to them, which is why zeros must stand in front of the first
    // sample.
    std::array<Sum, kOrder> coefficients;
    std::copy_n(prediction.coefficients.begin(), kOrder, coefficients.begin());
    const int shift = prediction.shift;
    for (Sample& sample : samples.subspan(prediction.order)) {
        Sum sum = 0;
        for (int i = 0; i < kOrder; i++)
            sum += coefficients[i] * Sum((&sample)[-1 - i]);
        // The sum must be signed again before the shift, so that it rounds down: -5 >> 1 is -3.
        sample = Sample(Signed(Sum(sample) + Sum(Signed(sum) >> shift)));
    }
}

// Picks the next larger loop of fixed length, so order 9 runs with 12 coefficients, three of them
// zero.
template<class Sum, class Sample>
void AddPrediction(const Prediction& prediction, std::span<Sample> samples)
{
    if (prediction.order <= 4)
        AddPrediction<Sum, 4>(prediction, samples);
    else if (prediction.order <= 8)
        AddPrediction<Sum, 8>(prediction, samples);
    else if (prediction.order <= 12)
        AddPrediction<Sum, 12>(prediction, samples);
    else
        AddPrediction<Sum, kMostCoefficients>(prediction, samples);
}

// Reads one channel of a frame. In front of its samples there are kMostCoefficients zeros.
template<class Sample>
class SubframeReader {
public:
    SubframeReader(LBitReader& bits, int end) : m_bits(bits), m_end(end) {}

    bool Read(int bits_per_sample, std::span<Sample> samples);

private:
    int ReadZeros();
    Sample ReadSample(int bit_count);
    bool ReadSamples(int bit_count, std::span<Sample> samples);
    bool ReadPrediction(Prediction& prediction);
    bool ReadDifferences(std::span<Sample> samples, int order);
    bool ReadCodes(int parameter, std::span<Sample> samples);

    // A reference, because each channel begins where the last one ended and Decode needs the
    // position behind them all.
    LBitReader& m_bits;
    const int m_end; // in bits
};

template<class Sample>
bool SubframeReader<Sample>::Read(int bits_per_sample, std::span<Sample> samples)
{
    enum { kConstant, kVerbatim, kFixed = 8, kLastFixed = 12, kLinear = 32 };
    const int type = m_bits.Read(7); // the first bit is 0
    // When the lowest bits of all samples are zero, they are left out and counted here: 001 behind
    // the flag means three. Samples of 24 bits are then read as 21 and shifted back at the end.
    const int wasted_bits = m_bits.Read(1) ? ReadZeros() + 1 : 0;
    bits_per_sample -= wasted_bits;
    if (bits_per_sample <= 0 || m_bits.Position() > m_end)
        return false;

    if (type == kConstant) {
        std::ranges::fill(samples, ReadSample(bits_per_sample));
    } else if (type == kVerbatim) {
        if (!ReadSamples(bits_per_sample, samples))
            return false;
    } else {
        Prediction prediction;
        // Types 8 to 12 are the fixed orders 0 to 4, types 32 to 63 the orders 1 to 32 with
        // coefficients of their own.
        if (type >= kFixed && type <= kLastFixed)
            prediction = kFixedPredictions[type - kFixed];
        else if (type >= kLinear && type < 2 * kLinear)
            prediction.order = type - kLinear + 1;
        else
            return false;
        // The order of these calls is that of the file: first samples, coefficients, differences.
        // The order is compared with the size first, because first() must not go beyond the
        // samples.
        if (prediction.order > int(samples.size()) || !ReadSamples(bits_per_sample, samples.first(prediction.order)) ||
            (type >= kLinear && !ReadPrediction(prediction)) || !ReadDifferences(samples, prediction.order))
            return false;
        // The most bits a sum can need. 16-bit samples with 12-bit coefficients of order 12 take
        // 16 + 12 + 3 = 31 and fit; 24-bit samples take 39 and need the wider sums.
        const int sum_bits =
            bits_per_sample + prediction.coefficient_bits + std::bit_width(unsigned(prediction.order)) - 1;
        if (sum_bits <= 32)
            AddPrediction<uint32_t>(prediction, samples);
        else
            AddPrediction<uint64_t>(prediction, samples);
    }
    if (wasted_bits > 0)
        for (Sample& sample : samples)
            sample = Sample(std::make_unsigned_t<Sample>(sample) << wasted_bits);
    return true;
}

// Up to the next one, which is passed over.
template<class Sample>
int SubframeReader<Sample>::ReadZeros()
{
    int count = 0;
    while (m_bits.Peek(32) == 0) {
        // Zeros may go on behind the end, so the search has to stop there. The position then tells
        // the callers that the frame is damaged.
        if (m_bits.Position() > m_end)
            return count;
        m_bits.Skip(32);
        count += 32;
    }
    const int rest = std::countl_zero(m_bits.Peek(32));
    m_bits.Skip(rest + 1);
    return count + rest;
}

template<class Sample>
Sample SubframeReader<Sample>::ReadSample(int bit_count)
{
    // The difference channel of 32-bit sound has 33 bits, so the sign is read by itself. With all
    // bits set this gives -2^32 + 4294967295 = -1.
    if (bit_count > 32) {
        const int64_t sign = -m_bits.Read(1);
        return Sample(sign * (int64_t(1) << 32) + uint32_t(m_bits.Read(32)));
    }
    return m_bits.ReadSigned(bit_count);
}

template<class Sample>
bool SubframeReader<Sample>::ReadSamples(int bit_count, std::span<Sample> samples)
{
    // One check for the whole run, so the loop needs none. It also fails when the position is
    // already behind the end.
    if (int64_t(samples.size()) * bit_count > m_end - m_bits.Position())
        return false;
    for (Sample& sample : samples)
        sample = ReadSample(bit_count);
    return true;
}

template<class Sample>
bool SubframeReader<Sample>::ReadPrediction(Prediction& prediction)
{
    prediction.coefficient_bits = m_bits.Read(4) + 1;
    prediction.shift = m_bits.Read(5);
    for (int i = 0; i < prediction.order; i++)
        prediction.coefficients[i] = m_bits.ReadSigned(prediction.coefficient_bits);
    // A width of 16 comes from the code 15, which is not valid.
    return prediction.coefficient_bits < 16;
}

template<class Sample>
bool SubframeReader<Sample>::ReadDifferences(std::span<Sample> samples, int order)
{
    const int method = m_bits.Read(2);
    const int part_count = 1 << m_bits.Read(4);
    const int part_size = int(samples.size()) / part_count;
    // The parts must divide the samples evenly, and the first must have room for the samples that
    // were stored directly.
    if (method > 1 || part_size * part_count != int(samples.size()) || part_size < order)
        return false;
    const int parameter_bits = 4 + method;
    const int plain = (1 << parameter_bits) - 1;
    for (int i = 0; i < part_count; i++) {
        // With 4096 samples, 8 parts and order 8, the first part has 504 differences and the
        // others 512.
        const std::span<Sample> part = samples.subspan(i * part_size, part_size).subspan(i == 0 ? order : 0);
        const int parameter = m_bits.Read(parameter_bits);
        // A parameter with all bits set, 15 or 31, announces plain numbers, whose width is in the
        // next five bits.
        if (!(parameter == plain ? ReadSamples(m_bits.Read(5), part) : ReadCodes(parameter, part)))
            return false;
    }
    return true;
}

// Rice codes: the upper part of a number is a count of zeros, behind a one stand as many lower bits as the parameter
// says. The lowest is the sign.
template<class Sample>
bool SubframeReader<Sample>::ReadCodes(int parameter, std::span<Sample> samples)
{
    LBitReader bits = m_bits; // a copy can stay in registers
    for (Sample& sample : samples) {
        if (bits.Position() > m_end)
            return false;
        uint32_t number;
        const uint64_t next = bits.PeekMost();
        const int zeros = std::countl_zero(next);
        if (zeros + 1 + parameter <= LBitReader::kMost) {
            // The shifts leave the one and the bits behind it, and that one counts as one more
            // zero, hence zeros - 1. With parameter 2, the bits 00110 give (1 << 2) + 6 = 10.
            // Without zeros the subtraction wraps and the addition brings it back.
            number = uint32_t((uint64_t(zeros - 1) << parameter) + (next << zeros >> (63 - parameter)));
            bits.Skip(zeros + 1 + parameter);
        } else {
            // The code is longer than what was peeked at, so it is read in steps. ReadZeros works
            // on m_bits, so the copy has to be handed over and fetched again.
            m_bits = bits;
            number = uint32_t(ReadZeros()) << parameter;
            number |= uint32_t(m_bits.Read(parameter));
            bits = m_bits;
        }
        // Even numbers are zero or positive, odd ones negative: 10 becomes 5 and 11 becomes -6.
        sample = int32_t(number >> 1 ^ -(number & 1));
    }
    m_bits = bits;
    return true;
}

template<class Sample>
void RestoreLeftAndRight(int mode, std::span<Sample> first, std::span<Sample> second)
{
    using Word = std::make_unsigned_t<Sample>;
    for (size_t i = 0; i < first.size(); i++) {
        const Word a = first[i], b = second[i];
        if (mode == LFlacFrameHeader::kLeftAndSide) {
            second[i] = Sample(a - b);
        } else if (mode == LFlacFrameHeader::kSideAndRight) {
            first[i] = Sample(a + b);
        } else {
            // The middle lost its lowest bit when it was halved, but sum and difference are both
            // odd or both even, so the side still has it. From 5 and 2 come middle 3 and side 3;
            // both is 7, and (7 + 3) / 2 and (7 - 3) / 2 give 5 and 2 again.
            const Word both = a << 1 | (b & 1);
            first[i] = Sample(both + b) >> 1;
            second[i] = Sample(both - b) >> 1;
        }
    }
}

// As from a file without compression: a sample fills the upper bits of one, two or four bytes.
template<class Sample>
void ConvertToFloat(std::span<const Sample> samples, int bits_per_sample, float* out, int step)
{
    // 12 bits go into 16 with a shift of 4: 2047 becomes 32752 / 32767, a little less than 1, and
    // -2048 becomes -32768 / 32767, a little beyond -1.
    const int bits = bits_per_sample <= 8 ? 8 : bits_per_sample <= 16 ? 16 : 32;
    const int shift = bits - bits_per_sample;
    if (bits < 32) {
        const auto largest = float((1 << (bits - 1)) - 1);
        for (const Sample sample : samples) {
            *out = float(int32_t(uint32_t(sample) << shift)) / largest;
            out += step;
        }
    } else {
        // A float can't hold all integers of 32 bits, so the division is done in double.
        for (const Sample sample : samples) {
            *out = float(int32_t(uint32_t(sample) << shift) / double(INT32_MAX));
            out += step;
        }
    }
}

template<class Sample>
int Decode(const LFlacFrameHeader& header, std::span<const uint8_t> bytes, std::vector<std::vector<Sample>>& channels,
    std::vector<float>& out)
{
    const int mode = header.channel_mode;
    // The channel that holds the difference, which needs one bit more than the others; -1 when
    // there is none.
    const int side = mode == LFlacFrameHeader::kSideAndRight ? 0 : mode >= LFlacFrameHeader::kLeftAndSide ? 1 : -1;
    LBitReader bits(bytes.data());
    bits.SetPosition(8 * header.size);
    SubframeReader<Sample> reader(bits, 8 * int(bytes.size()));
    const auto samples_of = [&](int channel) { return std::span(channels[channel]).subspan(kMostCoefficients); };
    const int count = int(channels.size());
    for (int i = 0; i < count; i++) {
        // Nothing writes to the first kMostCoefficients entries, so they keep the zeros of the
        // first resize.
        channels[i].resize(kMostCoefficients + header.block_size);
        if (!reader.Read(header.bits_per_sample + (i == side), samples_of(i)))
            return 0;
    }
    // Rounded up to a whole byte, with two for the checksum: 801 bits end in byte 101, and the
    // frame has 103. Until the checksum has been compared, out is left as it was.
    const int size = (bits.Position() + 7) / 8 + 2;
    if (size > int(bytes.size()) || FrameChecksum(bytes.first(size)) != 0)
        return 0;

    if (side >= 0)
        RestoreLeftAndRight(mode, samples_of(0), samples_of(1));
    out.resize(size_t(header.block_size) * count);
    for (int i = 0; i < count; i++)
        ConvertToFloat<Sample>(samples_of(i), header.bits_per_sample, out.data() + i, count);
    return size;
}

} // namespace

LFlacStreamInfo LParseFlacStreamInfo(const uint8_t* bytes)
{
    LBitReader bits(bytes);
    LFlacStreamInfo info;
    const int smallest_block = bits.Read(16);
    info.largest_block = bits.Read(16);
    // Equal limits mean blocks of one size, whose frames can be numbered.
    info.block_size = smallest_block == info.largest_block ? info.largest_block : 0;
    bits.Skip(24 + 24); // the sizes of the smallest and the largest frame
    info.sample_rate = bits.Read(20);
    info.channels = bits.Read(3) + 1;
    info.bits_per_sample = bits.Read(5) + 1;
    info.length = int64_t(bits.Read(4)) << 32;
    // The length has 36 bits. Without the cast, a set highest bit of the lower 32 could spread
    // over the upper ones.
    info.length |= uint32_t(bits.Read(32));
    return info;
}

std::optional<LFlacFrameHeader> LParseFlacFrameHeader(const uint8_t* bytes, const LFlacStreamInfo& stream)
{
    constexpr int kMark = 0x3FFE, kLargestBlock = 65535, kLastMode = 10;
    constexpr int kSampleBits[] = {0, 8, 12, 0, 16, 20, 24, 0}; // 0: those of the stream
    LBitReader bits(bytes);
    if (bits.Read(14) != kMark)
        return {};
    bits.Skip(1);
    const bool has_place = bits.Read(1) || stream.block_size == 0; // old encoders don't say it
    const int size_code = bits.Read(4), rate_code = bits.Read(4);
    LFlacFrameHeader header;
    header.channel_mode = bits.Read(4);
    header.bits_per_sample = kSampleBits[bits.Read(3)];
    bits.Skip(1);
    const std::optional<int64_t> number = ReadNumber(bits);
    // This has to come before ReadBlockSize, which can't take code 0.
    if (size_code == 0 || rate_code == 15 || header.channel_mode > kLastMode || !number)
        return {};
    header.block_size = ReadBlockSize(bits, size_code);
    // The rate itself is not used, but its bytes must be passed over to find the checksum.
    if (rate_code >= 12)
        bits.Skip(rate_code == 12 ? 8 : 16);
    header.size = bits.Position() / 8 + 1;
    // Frame 10 with blocks of 4096 starts at sample 40960.
    header.start = has_place ? *number : *number * stream.block_size;
    if (header.bits_per_sample == 0)
        header.bits_per_sample = stream.bits_per_sample;

    const int channels = header.channel_mode < LFlacFrameHeader::kLeftAndSide ? header.channel_mode + 1 : 2;
    // The mark can turn up by chance within a frame; the checksum sorts out most of those places.
    const bool is_healthy = HeaderChecksum({bytes, size_t(header.size)}) == 0;
    return is_healthy && channels == stream.channels && header.block_size <= kLargestBlock ? std::optional(header)
                                                                                           : std::nullopt;
}

int64_t LFlacDecoder::LargestFrame(const LFlacFrameHeader& header) const
{
    // Encoders take the samples as they are when codes become longer. Twice as much is enough for those that don't.
    const int64_t channel = int64_t(header.block_size) * (header.bits_per_sample + 1) / 8 + 100;
    // For 4096 samples of 16 bits a channel comes to 8804 bytes, so stereo gets 35216.
    return 2 * int64_t(m_channels.size()) * channel;
}

int LFlacDecoder::DecodeFrame(const LFlacFrameHeader& header, std::span<const uint8_t> bytes, std::vector<float>& out)
{
    // Undoing middle and side takes twice a sample, which fits into 32 bits up to a sample size of
    // 31.
    return header.bits_per_sample < 32 ? Decode(header, bytes, m_channels, out)
                                       : Decode(header, bytes, m_long_channels, out);
}
