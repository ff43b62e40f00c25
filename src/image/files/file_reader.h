#pragma once

#include "platform/pictures/streams.h"

#include <bit>
#include <vector>

// Reads an image file from front to back: the numbers of its header, single bytes and whole rows.
class ImageFileReader {
public:
    ImageFileReader(platform::PictureSource& source, std::endian byte_order);

    // What is missing at the end reads as 0; IsComplete tells.
    uint8_t ReadByte()
    {
        if (m_next < m_filled || Fill())
            return m_buffer[m_next++];
        m_is_complete = false;
        return 0;
    }
    uint16_t Read16() { return uint16_t(ReadNumber(2)); }
    uint32_t Read32() { return ReadNumber(4); }
    bool Read(void* out, size_t byte_count);

    bool IsComplete() const { return m_is_complete; }
    bool HasMore() { return m_next < m_filled || Fill(); }
    uint8_t Peek() { return HasMore() ? m_buffer[m_next] : 0; }

    uint64_t Position() const { return m_source.position() - (m_filled - m_next); }
    uint64_t Remaining() const { return m_source.size() - Position(); }
    void Seek(uint64_t position); // not beyond the end
    void Skip(uint64_t byte_count);

private:
    static constexpr size_t kBufferSize = 1 << 14;

    bool Fill();
    uint32_t ReadNumber(int byte_count);

    platform::PictureSource& m_source;
    std::endian m_byte_order;
    std::vector<uint8_t> m_buffer;
    size_t m_next = 0;
    size_t m_filled = 0;
    bool m_is_complete = true;
};
