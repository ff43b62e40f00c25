/*
 * Walks through the first folder of a TIFF structure and takes orientation and resolution from its
 * entries. ExifReader does all the reading and gives 0 for what lies outside the data, so that
 * broken offsets need no checks in readExif(). Empty data has a folder without entries and changes
 * nothing.
 */
#include "platform/pictures/exif.h"

#include "platform/pictures/decode.h"

namespace {

// Numbers of a TIFF file, in its own byte order. What lies behind the end is 0.
class ExifReader {
public:
    explicit ExifReader(std::span<const uint8_t> data)
        : m_data(data), m_is_little_endian(!data.empty() && data[0] == 'I')
    {
    }

    uint32_t read(uint64_t offset, int byte_count) const
    {
        if (offset + byte_count > m_data.size())
            return 0;
        uint32_t value = 0;
        // Goes from the most significant byte to the least: 2C 01 in little-endian order is read
        // from its end, as 0x01 and then 0x2C, which makes 300.
        for (int i = 0; i < byte_count; ++i)
            value = value << 8 | m_data[offset + (m_is_little_endian ? byte_count - 1 - i : i)];
        return value;
    }

    double readFraction(uint64_t offset) const
    {
        // A denominator behind the end is read as 0 too, and then the fraction counts as unknown.
        const uint32_t denominator = read(offset + 4, 4);
        return denominator > 0 ? double(read(offset, 4)) / denominator : 0;
    }

private:
    std::span<const uint8_t> m_data;
    bool m_is_little_endian;
};

} // namespace

void platform::readExif(std::span<const uint8_t> data, PictureFacts& facts)
{
    enum Tag { orientation = 0x0112, xResolution = 0x011A, yResolution = 0x011B, resolutionUnit = 0x0128 };
    enum Unit { none = 1, inches, centimetres };

    const ExifReader exif(data);
    const uint64_t folder = exif.read(4, 4);
    double x = 0;
    double y = 0;
    double units_per_inch = 1;
    for (uint32_t i = 0; i < exif.read(folder, 2); ++i) {
        // Two bytes of count, then twelve for each entry: in a folder at 8, the second entry
        // begins at 8 + 2 + 12 = 22.
        const uint64_t entry = folder + 2 + 12 * i;
        // Short numbers stand in the first two of the entry's last four bytes, in either byte
        // order. Fractions don't fit there, so for them all four bytes are an offset.
        const uint32_t number = exif.read(entry + 8, 2);
        switch (exif.read(entry, 2)) {
        case orientation:
            if (number >= 1 && number <= 8)
                facts.orientation = int(number);
            break;
        case xResolution:
            x = exif.readFraction(exif.read(entry + 8, 4));
            break;
        case yResolution:
            y = exif.readFraction(exif.read(entry + 8, 4));
            break;
        case resolutionUnit:
            // Without a unit the numbers give only a proportion, so 0 makes the resolution
            // unknown. 118 per centimetre become 299.72 per inch.
            units_per_inch = number == centimetres ? 2.54 : number == none ? 0 : 1;
            break;
        }
    }
    // Only after the loop, when the unit is known as well. A resolution that the caller has
    // already filled in stays.
    if (facts.xDotsPerInch == 0 && facts.yDotsPerInch == 0) {
        facts.xDotsPerInch = x * units_per_inch;
        facts.yDotsPerInch = y * units_per_inch;
    }
}
