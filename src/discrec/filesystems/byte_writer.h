#pragma once

#include <cstdint>
#include <string>
#include <string_view>

inline constexpr uint32_t kSectorSize = 2048;

inline constexpr uint64_t SectorsFor(uint64_t byte_count)
{
    return (byte_count + kSectorSize - 1) / kSectorSize;
}

inline constexpr uint64_t RoundUp(uint64_t value, uint32_t unit)
{
    return (value + unit - 1) / unit * unit;
}

// Puts the fields of an on-disc record one behind the other. Numbers are little-endian unless their function says else.
class ByteWriter {
public:
    const std::string& Bytes() const { return m_bytes; }
    size_t Size() const { return m_bytes.size(); }

    void U8(unsigned value) { m_bytes.push_back(char(value)); }
    void U16(unsigned value) { Little(value, 2); }
    void U32(uint32_t value) { Little(value, 4); }
    void U64(uint64_t value) { Little(value, 8); }
    void Big16(unsigned value) { Big(value, 2); }
    void Big32(uint32_t value) { Big(value, 4); }
    void Both16(unsigned value)
    {
        U16(value);
        Big16(value);
    }
    void Both32(uint32_t value)
    {
        U32(value);
        Big32(value);
    }

    void Zeros(size_t count) { m_bytes.append(count, '\0'); }
    void Add(std::string_view bytes) { m_bytes.append(bytes); }
    // Cuts the text or fills it up.
    void Text(std::string_view text, size_t width, char filler)
    {
        m_bytes.append(text.substr(0, width));
        if (text.size() < width)
            m_bytes.append(width - text.size(), filler);
    }
    void BigText(std::u16string_view text)
    {
        for (char16_t c : text)
            Big16(c);
    }
    void PadToMultipleOf(size_t unit) { Zeros((unit - m_bytes.size() % unit) % unit); }

private:
    void Little(uint64_t value, int byte_count)
    {
        for (int i = 0; i < byte_count; ++i)
            m_bytes.push_back(char(value >> (8 * i)));
    }
    void Big(uint64_t value, int byte_count)
    {
        for (int i = byte_count; i-- > 0;)
            m_bytes.push_back(char(value >> (8 * i)));
    }

    std::string m_bytes;
};

// The same little-endian numbers read back; the caller knows that the bytes are there.
inline uint32_t ReadU16(std::string_view bytes, size_t offset)
{
    return uint8_t(bytes[offset]) | uint8_t(bytes[offset + 1]) << 8;
}

inline uint32_t ReadU32(std::string_view bytes, size_t offset)
{
    return ReadU16(bytes, offset) | ReadU16(bytes, offset + 2) << 16;
}
