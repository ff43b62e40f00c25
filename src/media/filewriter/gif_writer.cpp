#include "media/filewriter/gif_writer.h"

#include "foundation/texts/format.h"

#include <algorithm>

namespace {

constexpr int kColors = 256;

void AppendWord(std::vector<uint8_t>& out, int32_t value)
{
    out.push_back(uint8_t(value));
    out.push_back(uint8_t(value >> 8));
}

// Codes of growing length, the lowest bits first, in blocks of up to 255 bytes.
class CodeWriter {
public:
    explicit CodeWriter(std::vector<uint8_t>& out) : m_out(out) { BeginBlock(); }

    void Write(uint32_t code, int bit_count)
    {
        m_bits |= code << m_count;
        for (m_count += bit_count; m_count >= 8; m_count -= 8, m_bits >>= 8)
            PutByte(uint8_t(m_bits));
    }

    void Finish()
    {
        if (m_count > 0)
            PutByte(uint8_t(m_bits));
        if (m_out[m_block] > 0)
            m_out.push_back(0);
    }

private:
    void BeginBlock()
    {
        m_block = m_out.size();
        m_out.push_back(0);
    }

    void PutByte(uint8_t byte)
    {
        constexpr uint8_t kFull = 255;
        m_out.push_back(byte);
        if (++m_out[m_block] == kFull)
            BeginBlock();
    }

    std::vector<uint8_t>& m_out;
    size_t m_block = 0; // where its length stands
    uint32_t m_bits = 0;
    int m_count = 0;
};

// LZW: each code stands for a row of pixels that has come before, and one more.
std::vector<uint8_t> Compress(const LImageBuffer& image)
{
    constexpr int kPixelBits = 8, kMostCodes = 4096;
    constexpr uint32_t kClear = kColors, kEnd = kClear + 1;
    std::vector<uint8_t> out = {kPixelBits};
    CodeWriter codes(out);
    std::vector<uint16_t> longer(kMostCodes * kColors); // the code of a row with that pixel behind it; 0: none yet
    std::vector<size_t> known;
    uint32_t next = kEnd + 1, row = kClear;
    int bits = kPixelBits + 1;
    codes.Write(kClear, bits);
    const LImageFormat& format = image.GetFormat();
    for (int y = 0; y < format.height; y++) {
        const uint8_t* const pixels = image.GetData(0) + size_t(y) * image.GetStride(0);
        for (int x = 0; x < format.width; x++) {
            const uint8_t pixel = pixels[x];
            if (row == kClear) {
                row = pixel;
                continue;
            }
            const size_t place = size_t(row) * kColors + pixel;
            if (longer[place] != 0) {
                row = longer[place];
                continue;
            }
            codes.Write(row, bits);
            row = pixel;
            if (next == kMostCodes) {
                codes.Write(kClear, bits);
                for (const size_t each : known)
                    longer[each] = 0;
                known.clear();
                next = kEnd + 1;
                bits = kPixelBits + 1;
                continue;
            }
            longer[place] = uint16_t(next);
            known.push_back(place);
            if (next++ == uint32_t(1) << bits)
                bits++;
        }
    }
    codes.Write(row, bits);
    codes.Write(kEnd, bits);
    codes.Finish();
    return out;
}

} // namespace

LGifWriter::LGifWriter(const std::string& path, const LVideoDescription& film) : m_sink(path)
{
    m_description = film;
    m_description.format.SetFormatAndSize(LPixelFormat::BGRA32, film.format.width, film.format.height);
    m_description.format.MakeSquarePixels();
    const int32_t width = m_description.format.width, height = m_description.format.height;
    constexpr int32_t kLargestSide = 65535;
    if (m_sink.HasFailed())
        Fail(kVideoFilterFailed, m_sink.GetFailureReason());
    else if (std::max(width, height) > kLargestSide)
        Fail(kVideoFilterFailed, LFormat("A GIF can't be larger than %d pixels.", kLargestSide));
}

bool LGifWriter::WriteBytes(const std::vector<uint8_t>& bytes)
{
    return m_sink.Write(bytes.data(), bytes.size()) || Fail(kVideoFilterFailed, m_sink.GetFailureReason());
}

bool LGifWriter::Encode(const LImageBuffer& image)
{
    LNullTaskProgress progress;
    ImagePalette palette;
    LImageBuffer indexed;
    if (LGeneratePalette(progress, image, {.noTransparentEntry = true}, palette) != LTaskResult::Done ||
        ConvertToIndexedColor(progress, image, palette, indexed, true) != LTaskResult::Done)
        return Fail(kVideoFilterFailed, "There is not enough memory for a picture of this size.");
    m_picture.colors.assign(kColors * 3, 0);
    for (size_t i = 0; i < palette.colors.size(); i++)
        std::reverse_copy(palette.colors[i].begin(), palette.colors[i].end(), &m_picture.colors[i * 3]);
    m_picture.pixels = Compress(indexed);
    return true;
}

bool LGifWriter::Write(LVideoFrame& frame)
{
    if (HasError() || (!m_picture.pixels.empty() && !WritePicture(frame.GetTime())))
        return false;
    m_last_time = frame.GetTime();
    return Encode(frame.GetImage());
}

// The format counts hundredths of a second. Cutting each duration would make the film run faster.
bool LGifWriter::WritePicture(int64_t end)
{
    constexpr uint8_t kTableOf256 = 0x87;
    const int32_t width = m_description.format.width, height = m_description.format.height;
    std::vector<uint8_t> bytes;
    if (!std::exchange(m_has_begun, true)) {
        constexpr std::string_view kSignature = "GIF89a";
        bytes.assign(kSignature.begin(), kSignature.end());
        AppendWord(bytes, width);
        AppendWord(bytes, height);
        bytes.insert(bytes.end(), {0x70, 0, 0}); // colours of 8 bits, and none for the whole film
        constexpr std::string_view kForEver{"\x21\xFF\x0BNETSCAPE2.0\x03\x01\x00\x00\x00", 19};
        bytes.insert(bytes.end(), kForEver.begin(), kForEver.end());
    }
    bytes.insert(bytes.end(), {0x21, 0xF9, 4, 0});
    AppendWord(bytes, int32_t(std::min<int64_t>(end / 10 - m_last_time / 10, 65535)));
    bytes.insert(bytes.end(), {0, 0, 0x2C, 0, 0, 0, 0});
    AppendWord(bytes, width);
    AppendWord(bytes, height);
    bytes.push_back(kTableOf256);
    bytes.insert(bytes.end(), m_picture.colors.begin(), m_picture.colors.end());
    bytes.insert(bytes.end(), m_picture.pixels.begin(), m_picture.pixels.end());
    return WriteBytes(bytes);
}

bool LGifWriter::Finish()
{
    constexpr int64_t kLastPicture = 1000;
    if (HasError() || m_picture.pixels.empty())
        return Fail(kVideoFilterFailed, "The film has no pictures.");
    return WritePicture(m_last_time + kLastPicture) && WriteBytes({0x3B}) &&
           (m_sink.Finish() || Fail(kVideoFilterFailed, m_sink.GetFailureReason()));
}
