#include "audioformats/mp3_frames.h"

#include <algorithm>
#include <cstring>

int LMP3FrameHeader::SampleRate() const
{
    constexpr int kRates[] = {44100, 48000, 32000};
    return kRates[sample_rate_index] >> version;
}

int LMP3FrameHeader::Size() const
{
    return 72 * Granules() * bit_rate / SampleRate() + is_padded;
}

int LMP3FrameHeader::SideInfoSize() const
{
    if (version == 0)
        return Channels() == 1 ? 17 : 32;
    return Channels() == 1 ? 9 : 17;
}

std::optional<LMP3FrameHeader> LParseMP3FrameHeader(const uint8_t* bytes)
{
    constexpr int kBitRates[2][16] = {
        {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0},
        {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0},
    };
    constexpr int kReserved = -1, kVersions[] = {2, kReserved, 1, 0}, kLayer3 = 1;

    if (bytes[0] != 0xFF || bytes[1] < 0xE0 || (bytes[1] >> 1 & 3) != kLayer3)
        return {};
    const LMP3FrameHeader header{
        .version = kVersions[bytes[1] >> 3 & 3],
        .has_crc = (bytes[1] & 1) == 0,
        .bit_rate = kBitRates[(bytes[1] >> 3 & 3) != 3][bytes[2] >> 4] * 1000,
        .sample_rate_index = bytes[2] >> 2 & 3,
        .is_padded = (bytes[2] & 2) != 0,
        .channel_mode = bytes[3] >> 6,
        .mode_extension = bytes[3] >> 4 & 3,
    };
    if (header.version == kReserved || header.bit_rate == 0 || header.sample_rate_index == 3)
        return {};
    return header;
}

LMP3FileWindow::LMP3FileWindow(LFile file) : m_file(std::move(file))
{
    constexpr int kOldTagSize = 128;
    if (!m_file.IsOpen())
        return;
    m_start = std::max<int64_t>(m_file.Tell(), 0);
    m_end = std::max<int64_t>(m_file.Size(), 0);
    const std::span<const uint8_t> tag = Read(m_end - kOldTagSize, 3);
    if (tag.size() == 3 && memcmp(tag.data(), "TAG", 3) == 0)
        m_end -= kOldTagSize;
}

std::span<const uint8_t> LMP3FileWindow::Read(int64_t offset, int64_t byte_count)
{
    constexpr int64_t kBlock = 32768;
    if (offset < 0)
        return {};
    byte_count = std::min(byte_count, kBlock);
    if (offset < m_buffer_start || offset + byte_count > m_buffer_start + int64_t(m_buffer.size())) {
        m_buffer.resize(kBlock);
        m_buffer_start = offset;
        m_buffer.resize(m_file.Seek(offset) ? m_file.Read(m_buffer.data(), kBlock) : 0);
    }
    const auto from = size_t(offset - m_buffer_start);
    return std::span<const uint8_t>(m_buffer).subspan(from, std::min<size_t>(byte_count, m_buffer.size() - from));
}

std::optional<LMP3FrameHeader> LMP3FileWindow::ReadHeader(int64_t offset)
{
    const std::span<const uint8_t> bytes = offset + 4 <= m_end ? Read(offset, 4) : std::span<const uint8_t>();
    return bytes.size() == 4 ? LParseMP3FrameHeader(bytes.data()) : std::nullopt;
}

// Titles and pictures, which may look like frames.
int64_t LMP3FileWindow::BehindTags(int64_t offset)
{
    for (;;) {
        const std::span<const uint8_t> tag = Read(offset, 10);
        if (tag.size() < 10 || memcmp(tag.data(), "ID3", 3) != 0 || tag[4] == 0xFF || tag[5] == 0xFF)
            return offset;
        int64_t size = 0;
        for (int i = 6; i < 10; i++) {
            if (tag[i] >= 0x80)
                return offset;
            size = size << 7 | tag[i];
        }
        offset += 10 + size;
    }
}

bool LMP3FileWindow::IsFollowed(const LMP3Frame& frame)
{
    const std::optional<LMP3FrameHeader> next = ReadHeader(frame.End());
    return next && next->IsSameKind(frame.header);
}

std::optional<LMP3Frame> LMP3FileWindow::FindFirstFrame(int64_t offset)
{
    while (offset < m_end) {
        const std::span<const uint8_t> bytes = Read(offset, 4096);
        const auto found = std::ranges::find_if(bytes, [](uint8_t byte) { return byte == 0xFF || byte == 'I'; });
        if (found == bytes.end()) {
            if (bytes.empty())
                break;
            offset += int64_t(bytes.size());
            continue;
        }
        offset += found - bytes.begin();
        if (const int64_t behind = BehindTags(offset); behind != offset) {
            offset = behind;
            continue;
        }
        if (const std::optional<LMP3FrameHeader> header = ReadHeader(offset)) {
            const LMP3Frame frame{*header, offset};
            if (IsFollowed(frame))
                return frame;
        }
        ++offset;
    }
    return {};
}

std::optional<LMP3Frame> LMP3FileWindow::FindNextFrame(const LMP3FrameHeader& kind, int64_t offset)
{
    constexpr int kMostOthers = 10;
    for (int others = 0; others <= kMostOthers; others++) {
        std::optional<LMP3Frame> frame;
        if (const std::optional<LMP3FrameHeader> header = ReadHeader(offset))
            frame = LMP3Frame{*header, offset};
        else
            frame = FindFirstFrame(offset);
        if (!frame || frame->header.IsSameKind(kind))
            return frame;
        offset = frame->End();
    }
    return {};
}
