#include "audioformats/moh_source.h"

#include "foundation/files/temporary_file.h"
#include "foundation/little_endian.h"
#include "sound/concat.h"
#include "sound/pcm_file_source.h"

#include <cstdlib>
#include <optional>

namespace {

constexpr int32_t kSampleRate = 11025;

// Decodes one segment. A sample is guessed from the two before it, and how much they weigh is learned on the way.
class LMohDecoder {
public:
    LMohDecoder(LBufferedFile& file, bool has_12_bits) : m_file(file), m_has_12_bits(has_12_bits) {}

    std::optional<int16_t> ReadSample(); // none when the file has ended
    bool IsChecksumRight();

private:
    std::optional<int> ReadBits(int count);
    int16_t Decode(int64_t difference);

    LBufferedFile& m_file;
    const bool m_has_12_bits;
    uint8_t m_checksum = 125;
    uint32_t m_bits = 0;
    int m_bit_count = 0;
    int m_width = 0; // of the differences in this group
    int m_left_in_group = 0;
    int64_t m_last = 0, m_before_last = 0;
    int16_t m_weight = 0, m_weight_of_sum = 0;
};

std::optional<int> LMohDecoder::ReadBits(int count)
{
    while (m_bit_count < count) {
        uint8_t byte;
        if (m_file.Read(&byte, 1) != 1)
            return {};
        m_checksum += byte;
        m_bits = m_bits << 8 | byte;
        m_bit_count += 8;
    }
    m_bit_count -= count;
    return int(m_bits >> m_bit_count & ((1u << count) - 1));
}

std::optional<int16_t> LMohDecoder::ReadSample()
{
    constexpr int kGroup = 8;
    if (m_left_in_group == 0) {
        const std::optional<int> width = ReadBits(4);
        if (!width)
            return {};
        m_width = *width;
        m_left_in_group = kGroup;
    }
    --m_left_in_group;
    const std::optional<int> code = ReadBits(m_width);
    return code ? std::optional(Decode(*code - (1 << m_width >> 1))) : std::nullopt;
}

int16_t LMohDecoder::Decode(int64_t difference)
{
    const int64_t guess = m_last * m_weight + m_before_last * (m_weight_of_sum - m_weight);
    const auto learn = [&](int16_t& weight, int64_t sample) {
        weight = int16_t(weight + 24 * difference * sample / (difference * difference + sample * sample + 1));
    };
    learn(m_weight, m_last);
    learn(m_weight_of_sum, m_before_last);
    const int64_t sample = difference + ((guess + 128) >> 8);
    m_before_last = m_last;
    m_last = m_has_12_bits ? int16_t(sample) : int8_t(sample);
    return int16_t(m_last * (m_has_12_bits ? 16 : 128));
}

// The rest of the last byte is unused.
bool LMohDecoder::IsChecksumRight()
{
    uint8_t checksum;
    return m_file.Read(&checksum, 1) == 1 && checksum == m_checksum;
}

// False when it is the last one: the file has ended or is damaged.
bool DecodeSegment(LBufferedFile& file, int32_t stated, LFile& out)
{
    constexpr size_t kBlock = 4096;
    LMohDecoder decoder(file, stated < 0);
    std::vector<int16_t> samples;
    const auto write = [&] {
        out.Write(samples.data(), samples.size() * sizeof(int16_t));
        samples.clear();
    };
    bool is_whole = true;
    for (int64_t left = std::abs(int64_t(stated)); left > 0 && is_whole && out.Error() == 0; left--) {
        if (const std::optional<int16_t> sample = decoder.ReadSample())
            samples.push_back(*sample);
        else
            is_whole = false;
        if (samples.size() == kBlock)
            write();
    }
    write();
    return is_whole && decoder.IsChecksumRight();
}

} // namespace

LSoundSource LOpenMohSource(const std::string& path)
{
    constexpr size_t kHeader = 22, kSegmentHeader = 12, kMostSegments = 500;
    const LFile opened = LOpenToRead(path);
    if (!opened.IsOpen())
        return LSoundSource(kSoundUnreadable);
    LBufferedFile file;
    file.Attach(fcntl(opened.Descriptor(), F_DUPFD_CLOEXEC, 0));
    uint8_t header[kHeader];
    if (file.Read(header, kHeader) != kHeader || !file.Skip(ReadLittle32(header + 4)))
        return LSoundSource(kSoundCorrupt);

    std::vector<LSoundConcatEntry> segments;
    for (bool goes_on = true; goes_on && file.Read(header, kSegmentHeader) == kSegmentHeader;) {
        if (segments.size() == kMostSegments)
            return LSoundSource(kSoundTooManyBlocks);
        LFile samples = LCreateTemporaryFile();
        goes_on = DecodeSegment(file, int32_t(ReadLittle32(header + 4)), samples);
        if (samples.Error() != 0 || !samples.Seek(0)) // as on a full disk
            return LSoundSource(kSoundFailed);
        segments.push_back({LSoundSource(
            std::make_shared<LPcmFileSource>(std::move(samples), kSampleRate, uint8_t(1), LPcmFormat::Int16))});
    }
    return LMakeConcatSource(segments, kSampleRate, 1);
}
