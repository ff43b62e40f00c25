#include "audioformats/flac_source.h"

#include "audioformats/bit_reader.h"
#include "audioformats/flac_frames.h"
#include "foundation/files/file.h"
#include "sound/levels.h"
#include "sound/seekable_source.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

// Leaves the file behind the tags, the picture and the seek table, where the frames begin.
std::optional<LFlacStreamInfo> ReadStreamInfo(LFile& file)
{
    constexpr size_t kTagHeader = 10;
    uint8_t bytes[kTagHeader + LBitReader::kReadAhead];
    const auto read = [&](size_t count) { return file.Read(bytes, count) == count; };

    // Some programs put tags for MP3 files in front.
    while (read(4) && memcmp(bytes, "fLaC", 4) != 0) {
        if (memcmp(bytes, "ID3", 3) != 0 || !read(kTagHeader - 4))
            return {};
        const int64_t size = bytes[2] << 21 | bytes[3] << 14 | bytes[4] << 7 | bytes[5];
        if (!file.Seek(size, SEEK_CUR))
            return {};
    }

    enum { kStreamInfo };
    std::optional<LFlacStreamInfo> info;
    for (bool is_last = false; !is_last;) {
        if (!read(4))
            return {};
        is_last = bytes[0] & 0x80;
        const int type = bytes[0] & 0x7F;
        const int64_t size = bytes[1] << 16 | bytes[2] << 8 | bytes[3];
        if ((type == kStreamInfo) == info.has_value()) // it comes first, and once
            return {};
        int64_t rest = size;
        if (type == kStreamInfo) {
            if (size < LFlacStreamInfo::kSize || !read(LFlacStreamInfo::kSize))
                return {};
            info = LParseFlacStreamInfo(bytes);
            rest -= LFlacStreamInfo::kSize;
        }
        if (!file.Seek(rest, SEEK_CUR))
            return {};
    }
    return info;
}

class LFlacFileSource : public LSeekableSource {
public:
    LFlacFileSource(LFile file, const LFlacStreamInfo& info);

    bool HasGaps() const override { return m_has_gaps; }
    LSoundTime GetLength() const override { return m_length; }

private:
    // A frame of the file, decoded.
    struct Block {
        LSoundTime start = 0;
        LSoundTime end = 0;
        int64_t file_start = 0;
        int64_t file_end = 0;
        std::vector<float> samples;
    };

    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;
    const uint8_t* Load(int64_t offset, int64_t byte_count);
    bool DecodeAt(int64_t offset);
    bool FindBlock(int64_t offset, int64_t end);
    void GoToNextBlock();
    void GoTo(LSoundTime place);
    void LearnNumbers();
    LSoundTime FindEnd();

    LFile m_file;
    LFlacStreamInfo m_info;
    LFlacDecoder m_decoder;
    const int64_t m_first_block; // in the file
    const int64_t m_file_size;
    LSoundTime m_origin = 0; // what the file calls its first sample
    bool m_has_gaps = false;
    LSoundTime m_length = 0;

    Block m_block;
    LSoundTime m_silent_from = 0; // from there to the block there is nothing healthy

    std::vector<uint8_t> m_buffer; // a part of the file, and zeros behind it
    int64_t m_buffer_start = 0;
    int64_t m_buffer_end = 0;
};

LFlacFileSource::LFlacFileSource(LFile file, const LFlacStreamInfo& info)
    : LSeekableSource(info.sample_rate, uint8_t(info.channels), kSoundFullScale)
    , m_file(std::move(file))
    , m_info(info)
    , m_decoder(info.channels)
    , m_first_block(m_file.Tell())
    , m_file_size(m_file.Size())
{
    LearnNumbers();

    // Encoders that write to a pipe don't tell the length, and of a file that has been cut there is less than it tells.
    const LSoundTime end = FindEnd();
    m_silent_from = m_block.start;
    const bool is_cut = info.length - end > info.largest_block;
    m_length = info.length > 0 && !is_cut ? info.length : end;
    if (is_cut)
        SetMissing(info.length - end);
    if (end == 0)
        m_error = kSoundCorrupt;
    if (m_file.Error() != 0)
        m_error = kSoundUnreadable;
}

// The first two frames tell for sure whether frames or samples are numbered; not every encoder states it right. And a
// recording of a broadcast begins with any number.
void LFlacFileSource::LearnNumbers()
{
    const int stated = std::exchange(m_info.block_size, 0);
    if (!DecodeAt(m_first_block)) {
        m_info.block_size = stated;
        return;
    }
    const LSoundTime first = m_block.start, size = m_block.end - m_block.start;
    if (!DecodeAt(m_block.file_end))
        m_info.block_size = stated;
    else if (m_block.start == first + 1)
        m_info.block_size = int(size);
    m_origin = first * std::max(m_info.block_size, 1);
}

// Those bytes of the file, or what there is of them, and zeros behind its end.
const uint8_t* LFlacFileSource::Load(int64_t offset, int64_t byte_count)
{
    constexpr int64_t kBlock = 1 << 17;
    const int64_t end = std::min(offset + byte_count, m_file_size);
    if (offset < m_buffer_start || end > m_buffer_end) {
        const int64_t size = std::max(byte_count, kBlock);
        m_buffer.resize(size + LBitReader::kReadAhead);
        m_buffer_start = offset;
        m_buffer_end = offset + int64_t(m_file.Seek(offset) ? m_file.Read(m_buffer.data(), size) : 0);
        std::fill(m_buffer.begin() + (m_buffer_end - offset), m_buffer.end(), uint8_t(0));
    }
    return m_buffer.data() + (offset - m_buffer_start);
}

bool LFlacFileSource::DecodeAt(int64_t offset)
{
    constexpr int64_t kLongestHeader = 16;
    if (offset >= m_file_size) // which some shares tell only when the file is read
        return false;
    const std::optional<LFlacFrameHeader> header = LParseFlacFrameHeader(Load(offset, kLongestHeader), m_info);
    if (!header)
        return false;
    const int64_t size = std::min(m_decoder.LargestFrame(*header), m_file_size - offset);
    const uint8_t* const bytes = Load(offset, size);
    const int frame_size = m_decoder.DecodeFrame(*header, {bytes, size_t(size)}, m_block.samples);
    if (frame_size == 0)
        return false;
    m_block.start = header->start - m_origin;
    m_block.end = m_block.start + header->block_size;
    m_block.file_start = offset;
    m_block.file_end = offset + frame_size;
    return true;
}

// The first healthy one that begins at or behind that place in the file.
bool LFlacFileSource::FindBlock(int64_t offset, int64_t end)
{
    constexpr int64_t kStep = 4096;
    while (offset < end) {
        const int64_t count = std::min(kStep, end - offset);
        const uint8_t* const bytes = Load(offset, count);
        const void* const found = memchr(bytes, 0xFF, count);
        if (!found) {
            offset += count;
            continue;
        }
        offset += static_cast<const uint8_t*>(found) - bytes;
        if (DecodeAt(offset))
            return true;
        ++offset;
    }
    return false;
}

void LFlacFileSource::GoToNextBlock()
{
    m_silent_from = m_block.end;
    do {
        if (!FindBlock(m_block.file_end, m_file_size)) {
            m_block.start = m_block.end = INT64_MAX;
            return;
        }
    } while (m_block.start < m_silent_from); // a second recording behind the first
}

// Makes the block the one that has this place, or the next after it when that one is damaged.
void LFlacFileSource::GoTo(LSoundTime place)
{
    constexpr int64_t kNear = 1 << 16; // bytes that are read through
    const LSoundTime second = GetSampleRate();
    if (place < m_silent_from || place - second > m_block.end) {
        int64_t low = m_first_block, high = m_file_size;
        LSoundTime low_place = 0;
        while (high - low > kNear) {
            const int64_t middle = low + (high - low) / 2;
            if (FindBlock(middle, high) && m_block.start <= place) {
                low = m_block.file_start;
                low_place = m_block.start;
            } else {
                high = middle;
            }
        }
        m_block.file_end = low;
        m_block.end = low_place;
        GoToNextBlock();
    }
    while (place >= m_block.end)
        GoToNextBlock();
}

// Behind the last healthy frame, without what others have put at the end of the file; 0 when there is none.
LSoundTime LFlacFileSource::FindEnd()
{
    LSoundTime end = 0;
    for (int64_t size = 1 << 16; end == 0; size *= 4) {
        const int64_t start = std::max(m_file_size - size, m_first_block);
        for (int64_t next = start; FindBlock(next, m_file_size); next = m_block.file_end)
            end = m_block.end;
        if (start == m_first_block)
            break;
    }
    return end;
}

int64_t LFlacFileSource::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    const int channels = GetChannels();
    GoTo(place);
    const bool is_silent = place < m_block.start;
    const int64_t count = std::min(frames, (is_silent ? m_block.start : m_block.end) - place);
    if (is_silent)
        std::fill_n(out, count * channels, 0.f);
    else
        std::copy_n(m_block.samples.data() + (place - m_block.start) * channels, count * channels, out);
    m_has_gaps |= is_silent;
    if (m_file.Error() != 0)
        m_error = kSoundUnreadable;
    return count;
}

} // namespace

LSoundSource LOpenFlacSource(const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    const std::optional<LFlacStreamInfo> info = ReadStreamInfo(file);
    if (!info)
        return LSoundSource(kSoundCorrupt);
    return LSoundSource(std::make_shared<LFlacFileSource>(std::move(file), *info));
}
