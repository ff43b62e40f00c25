/*
 * Plays uncompressed samples straight from a file. The constructor weighs the size told by a
 * header against what the file holds; ReadFrom then fetches raw bytes through ReadData and
 * converts them to floats. Length and reading go through the virtual DataSize and ReadData, so a
 * derived class can supply the data differently.
 */
#include "sound/pcm_file_source.h"

#include <algorithm>

static constexpr int64_t kBlock = 8192;

bool LIsToldSize(int64_t byte_count)
{
    // Refused are sizes from 16 MiB below 2 GiB or 4 GiB to just under 64 KiB above them.
    // 4294967295, all 32 bits set, is one of them.
    constexpr int64_t kSlack = 1 << 24, kHeaders = 1 << 16;
    for (const int64_t largest : {int64_t(1) << 31, int64_t(1) << 32})
        if (byte_count >= largest - kSlack && byte_count < largest + kHeaders)
            return false;
    return byte_count > 0;
}

int64_t LFindWholeSize(int64_t told, int64_t there)
{
    // Adds the whole multiples of 4 GiB by which the file exceeds the told size. Told 1000 with
    // 4294968296 bytes there, the difference is 4294967296, and the result is 4294968296.
    return told > 0 ? told + (std::max<int64_t>(there - told, 0) >> 32 << 32) : told;
}

LPcmFileSource::LPcmFileSource(
    LFile file, int32_t sample_rate, uint8_t channels, LPcmFormat format, std::optional<int64_t> byte_count)
    : LSeekableSource(sample_rate, channels, LPeakOf(format))
    , m_file(std::move(file))
    , m_data_start(m_file.Tell())
    , m_byte_count(byte_count)
    , m_format(format)
    , m_frame_size(GetChannels() * LBytesPerSample(format))
    , m_bytes(kBlock * m_frame_size)
{
    if (!m_file.IsOpen())
        m_error = kSoundUnreadable;
    if (!m_byte_count)
        return;
    m_byte_count = LFindWholeSize(*m_byte_count, BytesInFile());
    // This has to come before the size is cut to what is there, or nothing would ever be missing.
    if (LIsToldSize(*m_byte_count))
        SetMissing((*m_byte_count - BytesInFile()) / m_frame_size);
    m_byte_count = std::min(*m_byte_count, BytesInFile());
}

int64_t LPcmFileSource::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    const int channels = GetChannels();
    const int64_t count = std::min(frames, kBlock);
    // Dividing by the frame size drops an incomplete frame at the end.
    const int64_t there = ReadData(place * m_frame_size, m_bytes.data(), count * m_frame_size) / m_frame_size;
    LConvertPcmToFloat(m_format, m_bytes.data(), there * channels, out);
    std::fill(out + there * channels, out + count * channels, 0.f);
    if (there < count) // the file was longer a moment ago, or can't be read any more
        m_error = kSoundUnreadable;
    return count;
}

LSoundTime LPcmFileSource::GetLength() const
{
    return DataSize() / m_frame_size;
}

size_t LPcmFileSource::ReadData(int64_t offset, void* out, size_t byte_count)
{
    return m_file.Seek(m_data_start + offset) ? m_file.Read(out, byte_count) : 0;
}

int64_t LPcmFileSource::DataSize() const
{
    // Without a told size the file is asked anew, so the length follows a growing file.
    return m_byte_count.value_or(BytesInFile());
}

int64_t LPcmFileSource::BytesInFile() const
{
    return std::max<int64_t>(m_file.Size() - m_data_start, 0);
}
