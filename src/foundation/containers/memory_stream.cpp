/*
 * Keeps a growing buffer with a position that may lie beyond the end. Write and SetSize both go
 * through Reserve, which fails for good once memory runs short.
 */
#include "foundation/containers/memory_stream.h"

#include "foundation/containers/allocation.h"

#include <algorithm>
#include <cstring>
#include <utility>

// Makes room for size bytes. The buffer used until now goes to `previous`, because the caller may still read from it.
bool LMemoryStream::Reserve(uint64_t size, Buffer& previous)
{
    if (m_failed || size <= m_capacity)
        return !m_failed;

    // Doubling keeps many small writes cheap: from 100 bytes, 130 leads to 200 and 500 to 500.
    const uint64_t capacity = std::max(2 * m_capacity, size);
    Buffer larger = LTryNewByteArray(capacity);
    if (!larger) {
        m_failed = true;
        return false;
    }
    std::copy_n(m_bytes.get(), m_size, larger.get());
    previous = std::exchange(m_bytes, std::move(larger));
    m_capacity = capacity;
    return true;
}

bool LMemoryStream::Write(const void* data, size_t byte_count)
{
    const uint64_t end = m_position + byte_count;
    Buffer previous;
    // An end that wraps becomes the largest number, which Reserve can't meet, so the write fails.
    if (!Reserve(end < m_position ? ~0ull : end, previous))
        return false;

    // A new buffer is not cleared, and after a shrink it still holds old bytes, so the gap is
    // zeroed here.
    if (m_position > m_size)
        std::fill(m_bytes.get() + m_size, m_bytes.get() + m_position, 0);
    std::memmove(m_bytes.get() + m_position, data, byte_count);
    m_position = end;
    m_size = std::max(m_size, end);
    return true;
}

bool LMemoryStream::SetSize(uint64_t size)
{
    Buffer previous;
    if (!Reserve(size, previous))
        return false;
    if (size > m_size)
        std::fill(m_bytes.get() + m_size, m_bytes.get() + size, 0);
    m_size = size;
    return true;
}
