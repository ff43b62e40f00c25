/*
 * Feeds the decoders through a buffer, so that single bytes and small numbers don't each cost a
 * call to the source. The source stands behind the last buffered byte, and Position relies on this
 * when it subtracts what is still unread between m_next and m_filled.
 */
#include "image/files/file_reader.h"

#include <algorithm>
#include <cstring>

ImageFileReader::ImageFileReader(platform::PictureSource& source, std::endian byte_order)
    : m_source(source), m_byte_order(byte_order), m_buffer(kBufferSize)
{
}

bool ImageFileReader::Fill()
{
    m_next = 0;
    m_filled = m_source.read(m_buffer.data(), kBufferSize);
    return m_filled > 0;
}

uint32_t ImageFileReader::ReadNumber(int byte_count)
{
    uint32_t number = 0;
    for (int i = 0; i < byte_count; ++i) {
        const uint32_t byte = ReadByte();
        // The bytes 0x12 0x34 give 0x1234 in big-endian order and 0x3412 in little-endian order.
        number = m_byte_order == std::endian::big ? number << 8 | byte : number | byte << 8 * i;
    }
    return number;
}

bool ImageFileReader::Read(void* out, size_t byte_count)
{
    auto* to = static_cast<uint8_t*>(out);
    size_t missing = byte_count;
    while (missing > 0) {
        constexpr size_t row = 1024; // and more: not worth a second copy
        // Only with an empty buffer, because buffered bytes come first. A short answer counts as
        // the end.
        if (m_next == m_filled && missing >= row) {
            missing -= m_source.read(to, missing);
            break;
        }
        if (!HasMore())
            break;
        const size_t piece = std::min(missing, m_filled - m_next);
        std::memcpy(to, m_buffer.data() + m_next, piece);
        m_next += piece;
        to += piece;
        missing -= piece;
    }
    if (missing == 0)
        return true;
    std::memset(static_cast<uint8_t*>(out) + byte_count - missing, 0, missing);
    m_is_complete = false;
    return false;
}

void ImageFileReader::Seek(uint64_t position)
{
    m_next = m_filled = 0;
    m_source.seek(std::min(position, m_source.size()));
}

void ImageFileReader::Skip(uint64_t byte_count)
{
    // Within the buffer only m_next moves. A count above the size of the source goes to the end,
    // so that the sum can't wrap around.
    if (byte_count <= m_filled - m_next)
        m_next += byte_count;
    else
        Seek(byte_count <= m_source.size() ? Position() + byte_count : m_source.size());
}
