/*
 * Gives random access to sound that is packed in blocks, keeping the samples of one unpacked
 * block. ReadFrom calls the derived class's DecodeBlock only when another block is needed, and
 * that can fetch the packed bytes with ReadBlock.
 */
#include "audioformats/block_source.h"

#include <algorithm>

LBlockSource::LBlockSource(LFile file, int32_t sample_rate, float peak, BlockSize block, LSoundTime length)
    : LSeekableSource(sample_rate, 1, peak)
    , m_block(block)
    , m_file(std::move(file))
    , m_data_start(m_file.Tell())
    , m_length(length)
    , m_bytes(block.bytes)
    , m_samples(block.samples)
{
}

const uint8_t* LBlockSource::ReadBlock(int64_t number)
{
    const bool is_there = m_file.Seek(m_data_start + number * m_block.bytes);
    const size_t count = is_there ? m_file.Read(m_bytes.data(), m_bytes.size()) : 0;
    std::fill(m_bytes.begin() + count, m_bytes.end(), uint8_t(0));
    if (m_file.Error() != 0)
        m_error = kSoundUnreadable;
    return m_bytes.data();
}

int64_t LBlockSource::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    // With 240 samples to a block, place 500 is sample 20 of block 2, so at most 220 frames come
    // back at once.
    const int64_t number = place / m_block.samples, start = place % m_block.samples;
    if (number != m_decoded)
        DecodeBlock(number, m_samples.data());
    m_decoded = number;
    const int64_t count = std::min(frames, m_block.samples - start);
    std::copy_n(m_samples.begin() + start, count, out);
    return count;
}
