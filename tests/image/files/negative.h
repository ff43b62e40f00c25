#pragma once

#include "image/files/row_writer.h"
#include "judge.h"

// What a camera without any refinements would write: a TIFF file with one sample for each pixel, of which every second
// one is green.
class Negative {
public:
    Negative(int width, int height, int orientation)
    {
        constexpr int entry_count = 18;
        enum { Short = 3, Long = 4, Bytes = 1, Text = 2, Fraction = 5, SignedFraction = 10 };
        m_values_at = 8 + 2 + 12 * entry_count + 4;
        m_file.AddText("II").Add16(42).Add32(8).Add16(entry_count);
        Add(254, Long, 1, 0);
        Add(256, Long, 1, uint32_t(width));
        Add(257, Long, 1, uint32_t(height));
        Add(258, Short, 1, 16);
        Add(259, Short, 1, 1);
        Add(262, Short, 1, 32803); // colour filter array
        Add(273, Long, 1, kPixelsAt);
        Add(274, Short, 1, uint32_t(orientation));
        Add(277, Short, 1, 1);
        Add(278, Long, 1, uint32_t(height));
        Add(279, Long, 1, uint32_t(2 * width * height));
        Add(33421, Short, 2, 2 | 2 << 16);                                // the filter repeats after 2 x 2 pixels
        Add(33422, Bytes, 4, 0 | 1 << 8 | 1 << 16 | 2 << 24);             // red, green, green, blue
        Add(50706, Bytes, 4, 1 | 4 << 8);                                 // DNG 1.4
        Add(50708, Text, 4, 'C' | 'a' << 8 | 'm' << 16);                  // the camera
        Add(50717, Long, 1, 65535);                                       // white
        AddFractions(50721, SignedFraction, {1, 0, 0, 0, 1, 0, 0, 0, 1}); // its colours as XYZ
        AddFractions(50728, Fraction, {1, 1, 1});                         // what it takes for grey
        m_file.Add32(0).AddBytes(m_values.Bytes()).AddZeros(kPixelsAt - m_file.Size());
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                m_file.Add16(uint32_t(x % 2 == 0 && y % 2 == 0 ? 60000 * x / width : 50000 * y / height + 5000));
        }
    }

    void Save(const std::string& path) const
    {
        WriteBytes(path, {reinterpret_cast<const char*>(m_file.Bytes().data()), m_file.Size()});
    }

private:
    static constexpr uint32_t kPixelsAt = 1024;

    void Add(uint32_t tag, uint32_t type, uint32_t count, uint32_t value)
    {
        m_file.Add16(tag).Add16(type).Add32(count).Add32(value);
    }
    void AddFractions(uint32_t tag, uint32_t type, std::initializer_list<uint32_t> numerators)
    {
        Add(tag, type, uint32_t(numerators.size()), m_values_at + uint32_t(m_values.Size()));
        for (const uint32_t numerator : numerators)
            m_values.Add32(numerator).Add32(1);
    }

    FileBytes m_file{std::endian::little};
    FileBytes m_values{std::endian::little};
    uint32_t m_values_at;
};
