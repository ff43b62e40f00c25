/*
 * Appends numbers, text, bits and padding to one growing byte vector; each method returns the
 * object, so that a header can be written as one chain of calls.
 */
#include "image/files/row_writer.h"

FileBytes& FileBytes::Add(uint32_t number, int byte_count)
{
    for (int i = 0; i < byte_count; ++i) {
        // Big endian 0x1234 in two bytes: i = 0 gives place 1 and so 0x12, then comes 0x34.
        const int place = m_byte_order == std::endian::big ? byte_count - 1 - i : i;
        m_bytes.push_back(uint8_t(number >> 8 * place));
    }
    return *this;
}

FileBytes& FileBytes::AddText(std::string_view text)
{
    m_bytes.insert(m_bytes.end(), text.begin(), text.end());
    return *this;
}

FileBytes& FileBytes::AddBytes(const std::vector<uint8_t>& bytes)
{
    m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
    return *this;
}

FileBytes& FileBytes::AddBits(const std::vector<uint8_t>& bits)
{
    for (size_t i = 0; i < bits.size(); i += 8) {
        uint8_t byte = 0;
        for (size_t bit = 0; bit < 8 && i + bit < bits.size(); ++bit)
            byte |= bits[i + bit] << (7 - bit);
        m_bytes.push_back(byte);
    }
    return *this;
}

FileBytes& FileBytes::AddZeros(size_t count)
{
    m_bytes.resize(m_bytes.size() + count);
    return *this;
}

FileBytes& FileBytes::AlignTo(size_t size)
{
    // With size 4, 5 bytes get 3 zeros; the outer remainder makes 4 into 0 when nothing is needed.
    return AddZeros((size - m_bytes.size() % size) % size);
}
