#include "authoring/dvd/sub_picture.h"

#include "foundation/big_endian.h"

#include <algorithm>

namespace {

// Runs of pixels, written four bits at a time. Each line begins with a byte.
class RunWriter {
public:
    explicit RunWriter(std::vector<uint8_t>& out) : m_out(out) {}

    void WriteLine(const uint8_t* pixels, int width)
    {
        for (int x = 0; x < width;) {
            const uint8_t index = pixels[x] & 3;
            int end = x + 1;
            while (end < width && (pixels[end] & 3) == index)
                end++;
            x += WriteRun(end - x, 3 - index, end == width);
        }
        if (m_is_half)
            Write(0, 1);
    }

private:
    static constexpr int kLongest = 255;

    int WriteRun(int length, int code, bool fills_line)
    {
        if (length > 63 && fills_line) {
            Write(code, 4);
            return length;
        }
        length = std::min(length, kLongest);
        Write(length << 2 | code, length < 4 ? 1 : length < 16 ? 2 : length < 64 ? 3 : 4);
        return length;
    }

    void Write(int value, int nibbles)
    {
        while (nibbles-- > 0) {
            const uint8_t nibble = value >> 4 * nibbles & 15;
            if (m_is_half)
                m_out.back() |= nibble;
            else
                m_out.push_back(uint8_t(nibble << 4));
            m_is_half = !m_is_half;
        }
    }

    std::vector<uint8_t>& m_out;
    bool m_is_half = false;
};

void Add16(std::vector<uint8_t>& out, size_t value)
{
    out.insert(out.end(), {uint8_t(value >> 8), uint8_t(value)});
}

// When commands are carried out, in steps of 1024 / 90,000 seconds, and room for where the next ones are.
void AddCommandHead(std::vector<uint8_t>& out, size_t time)
{
    Add16(out, time);
    Add16(out, 0);
}

// Two numbers of 12 bits.
void AddRange(std::vector<uint8_t>& out, int first, int last)
{
    out.insert(out.end(), {uint8_t(first >> 4), uint8_t(first << 4 | last >> 8), uint8_t(last)});
}

enum Command : uint8_t {
    kShowAlways = 0x00,
    kShow = 0x01,
    kHide = 0x02,
    kColors = 0x03,
    kContrasts = 0x04,
    kPlace = 0x05,
    kLines = 0x06,
    kEnd = 0xFF,
};

} // namespace

std::vector<uint8_t> EncodeSubPicture(const LImageBuffer& picture, std::optional<int64_t> duration)
{
    constexpr size_t kHead = 4;
    constexpr size_t kLargest = 53'220;
    const int width = picture.GetWidth();
    const int height = picture.GetHeight() / 2 * 2; // as many lines in each field
    if (!picture.IsValid() || picture.GetPixelFormat() != LPixelFormat::Index8 || height == 0)
        return {};

    std::vector<uint8_t> unit(kHead);
    size_t fields[2];
    for (int field = 0; field < 2; field++) {
        fields[field] = unit.size();
        RunWriter runs(unit);
        for (int y = field; y < height; y += 2)
            runs.WriteLine(picture.GetRow(y), width);
    }

    // When it comes, and when it goes. The last commands lead to themselves.
    const size_t first = unit.size();
    AddCommandHead(unit, 0);
    if (duration)
        // Entries of the title's palette and how much they cover, from the first index to the last.
        unit.insert(unit.end(), {kShow, kColors, 0x07, 0x66, kContrasts, 0x0F, 0xF8});
    else
        unit.insert(unit.end(), {kShowAlways, kColors, 0, 0, kContrasts, 0, 0});
    unit.push_back(kPlace);
    AddRange(unit, 0, width - 1);
    AddRange(unit, 0, height - 1);
    unit.push_back(kLines);
    Add16(unit, fields[0]);
    Add16(unit, fields[1]);
    unit.push_back(kEnd);
    size_t last = first;
    if (duration) {
        last = unit.size();
        AddCommandHead(unit, std::clamp<int64_t>(*duration * 90 / 1024, 1, UINT16_MAX));
        unit.insert(unit.end(), {kHide, kEnd});
    }
    if (unit.size() % 2 != 0)
        unit.push_back(kEnd);
    if (unit.size() > kLargest)
        return {};
    WriteBig16(&unit[first + 2], uint32_t(last));
    WriteBig16(&unit[last + 2], uint32_t(last));
    WriteBig16(&unit[0], uint32_t(unit.size()));
    WriteBig16(&unit[2], uint32_t(first));
    return unit;
}
