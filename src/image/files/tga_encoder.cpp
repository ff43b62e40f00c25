/*
 * Writes TGA images as a colour map with indices, true colour or grey, each with an alpha byte
 * only if some pixel is not opaque. Scan collects the facts about the pixels, ChooseLayout picks
 * the layout from them by its size without runs, and AddPixel depends on both, so this order must
 * be kept. SizeOfRuns then builds all packets once just to measure them, before the header has to
 * say whether there are runs. Rows go out from the top, one at a time.
 */
#include "image/buffers/packed_pixels.h"
#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

#include <algorithm>
#include <set>

using enum LTaskResult;

namespace {

// The values go into the type byte of the header as they are.
enum class Layout { Mapped = 1, TrueColor, Grey };

constexpr size_t kLargestMap = 256;

class TgaEncoder {
public:
    explicit TgaEncoder(const LImageBuffer& image) : m_rows(image, LPixelFormat::BGRA32), m_format(image.GetFormat()) {}

    LTaskResult Encode(LTaskProgress& progress, platform::PictureSink& output);

private:
    void Scan();
    uint64_t ChooseLayout(); // and tells how large the pixels are then
    uint64_t SizeOfRuns();
    void AddHeader(FileBytes& bytes, bool has_runs) const;
    void AddPixel(FileBytes& bytes, uint32_t argb) const;
    void AddRow(FileBytes& bytes, int32_t y);
    void AddRuns(FileBytes& bytes, int32_t y);
    uint32_t PixelAt(const uint8_t* row, int32_t x) const { return LLoad<uint32_t>(row + 4 * size_t(x)); }

    ImageRows m_rows;
    const LImageFormat& m_format;
    // Stops growing at 257 colours, one more than fits, which is how ChooseLayout sees that there
    // are too many.
    std::set<uint32_t> m_colors; // when they fit into a map
    std::vector<uint32_t> m_map;
    bool m_is_grey = true;
    // In bytes per pixel, 0 or 1; the header needs it times 8, in bits.
    uint32_t m_alpha_size = 0;
    Layout m_layout = Layout::TrueColor;
};

void TgaEncoder::Scan()
{
    for (int32_t y = 0; y < m_format.height; ++y) {
        const uint8_t* row = m_rows.Row(y);
        uint32_t last = 0;
        for (int32_t x = 0; x < m_format.width; ++x) {
            const uint32_t argb = PixelAt(row, x);
            if (argb >> 24 < 255)
                m_alpha_size = 1;
            // True if red and green equal blue; a single coloured pixel clears it for good.
            m_is_grey &= (argb & 0xFFFFFF) == (argb & 255) * 0x010101;
            // Equal neighbours are spared the lookup. The first pixel of a row has no neighbour,
            // so it is inserted in any case.
            if (m_colors.size() <= kLargestMap && (x == 0 || argb != last))
                m_colors.insert(argb);
            last = argb;
        }
    }
    // The set hands the colours over in ascending order, which the binary search in AddPixel
    // needs.
    m_map.assign(m_colors.begin(), m_colors.end());
}

uint64_t TgaEncoder::ChooseLayout()
{
    const uint64_t pixels = uint64_t(m_format.width) * m_format.height;
    const uint64_t colors = pixels * (3 + m_alpha_size);
    // 100 x 100 opaque pixels in 10 colours take 10000 + 3 * 10 = 10030 bytes, against 30000 in
    // true colour. UINT64_MAX rules a layout out.
    const uint64_t mapped = m_map.size() <= kLargestMap ? pixels + (3 + m_alpha_size) * m_map.size() : UINT64_MAX;
    const uint64_t grey = m_is_grey ? pixels * (1 + m_alpha_size) : UINT64_MAX;
    const uint64_t smallest = std::min({colors, mapped, grey});
    // Grey must be smaller than both others. With alpha it may lose: 10 colours on 10000 pixels
    // take 20000 bytes as grey, but 10040 with a map.
    m_layout = grey < std::min(colors, mapped) ? Layout::Grey : colors < mapped ? Layout::TrueColor : Layout::Mapped;
    return smallest;
}

void TgaEncoder::AddHeader(FileBytes& bytes, bool has_runs) const
{
    const bool is_mapped = m_layout == Layout::Mapped;
    const uint32_t color_bits = 24 + 8 * m_alpha_size;
    constexpr uint32_t runs = 8;
    constexpr uint32_t from_top = 0x20;
    bytes.Add8(0).Add8(is_mapped).Add8(uint32_t(m_layout) | (has_runs ? runs : 0));
    bytes.Add16(0).Add16(is_mapped ? uint32_t(m_map.size()) : 0).Add8(is_mapped ? color_bits : 0);
    bytes.Add32(0).Add16(uint32_t(m_format.width)).Add16(uint32_t(m_format.height));
    bytes.Add8(is_mapped ? 8 : m_layout == Layout::Grey ? 8 + 8 * m_alpha_size : color_bits);
    // The low four bits hold the number of alpha bits, 0 or 8.
    bytes.Add8(from_top | 8 * m_alpha_size);
    for (size_t i = 0; is_mapped && i < m_map.size(); ++i) {
        // Little endian puts blue first, then green, red and perhaps alpha, the same order as in
        // true colour pixels.
        bytes.Add16(m_map[i] & 0xFFFF).Add8(m_map[i] >> 16 & 255);
        if (m_alpha_size > 0)
            bytes.Add8(m_map[i] >> 24);
    }
}

void TgaEncoder::AddPixel(FileBytes& bytes, uint32_t argb) const
{
    if (m_layout == Layout::Mapped) {
        // The colour is sure to be found, as Scan has seen every pixel, and with at most 256
        // entries the index fits into a byte.
        bytes.Add8(uint32_t(std::lower_bound(m_map.begin(), m_map.end(), argb) - m_map.begin()));
        return;
    }
    // For grey this byte is enough, since Scan found the three colours equal.
    bytes.Add8(argb & 255);
    if (m_layout == Layout::TrueColor)
        bytes.Add8(argb >> 8 & 255).Add8(argb >> 16 & 255);
    if (m_alpha_size > 0)
        bytes.Add8(argb >> 24);
}

void TgaEncoder::AddRow(FileBytes& bytes, int32_t y)
{
    const uint8_t* row = m_rows.Row(y);
    for (int32_t x = 0; x < m_format.width; ++x)
        AddPixel(bytes, PixelAt(row, x));
}

// Packets of up to 128 pixels: a single one that repeats, where three or more are equal, or all one after the other.
void TgaEncoder::AddRuns(FileBytes& bytes, int32_t y)
{
    constexpr int32_t longest = 128;
    constexpr uint32_t repeats = 0x80;
    const uint8_t* row = m_rows.Row(y);
    for (int32_t x = 0; x < m_format.width;) {
        // A packet ends after 128 pixels or with the row, whichever comes first.
        const int32_t end = std::min(x + longest, m_format.width);
        const auto equals = [&](int32_t a, int32_t b) { return PixelAt(row, a) == PixelAt(row, b); };
        int32_t run = x;
        // Looks for the next three equal pixels; a mere pair stays among the raw ones. A B C C C
        // becomes 01 A B, then 81 C, then 00 C.
        while (run + 2 < end && !(equals(run, run + 1) && equals(run, run + 2)))
            ++run;
        // Without three equal pixels before the end, all that is left up to there goes into one
        // raw packet.
        int32_t next = run + 2 < end ? run : end;
        if (next == x) {
            // The last of the equal pixels begins the next packet.
            while (next + 1 < end && equals(x, next + 1))
                ++next;
            bytes.Add8(repeats | uint32_t(next - x - 1));
            AddPixel(bytes, PixelAt(row, x));
        } else {
            bytes.Add8(uint32_t(next - x - 1));
            for (int32_t i = x; i < next; ++i)
                AddPixel(bytes, PixelAt(row, i));
        }
        x = next;
    }
}

uint64_t TgaEncoder::SizeOfRuns()
{
    uint64_t size = 0;
    FileBytes bytes(std::endian::little);
    for (int32_t y = 0; y < m_format.height; ++y) {
        bytes.Clear();
        AddRuns(bytes, y);
        size += bytes.Size();
    }
    return size;
}

LTaskResult TgaEncoder::Encode(LTaskProgress& progress, platform::PictureSink& output)
{
    // The header has 16 bits each for width and height.
    if (!m_rows.IsValid() || m_format.width > UINT16_MAX || m_format.height > UINT16_MAX)
        return Failed;
    Scan();
    const uint64_t plain_size = ChooseLayout();
    const bool has_runs = SizeOfRuns() < plain_size;
    FileBytes header(std::endian::little);
    AddHeader(header, has_runs);
    if (!header.WriteTo(output))
        return Failed;
    return WriteRows(progress, output, std::endian::little, m_format.height,
        [&](int32_t y, FileBytes& bytes) { has_runs ? AddRuns(bytes, y) : AddRow(bytes, y); });
}

} // namespace

LTaskResult EncodeTga(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding TGA image", 0);
    return TgaEncoder(request.image).Encode(progress, request.output);
}
