/*
 * Reads and seeks in memory stop at its end, while the writer leaves the position to its stream.
 */
#include "image/files/streams.h"

#include <algorithm>
#include <cstring>

size_t LMemoryReader::read(void* out, size_t byte_count)
{
    const size_t count = std::min<uint64_t>(byte_count, m_data.size() - m_position);
    if (count > 0)
        std::memcpy(out, m_data.data() + m_position, count);
    m_position += count;
    return count;
}

bool LMemoryReader::seek(uint64_t position)
{
    // A seek past the end still moves, to the end, and returns false.
    m_position = std::min<uint64_t>(position, m_data.size());
    return m_position == position;
}

bool LMemoryWriter::seek(uint64_t position)
{
    m_stream.Seek(position);
    return true;
}
