/*
 * Walks over the pixels of a rectangle in one of eight orders and converts them on the way. The
 * constructor turns the order into a start address, a step between pixels and a step between rows,
 * and picks the functions for the format; after that, moving is mere addition. A rectangle that
 * fails the checks leaves the count at 0, so that loops over HasMore end at once; no pixel may be
 * read then.
 */
#include "image/buffers/pixel_iterator.h"

#include "image/buffers/packed_pixels.h"

using enum LPixelFormat;

static constexpr uint32_t kMagenta = 0xFFFF00FF;

static auto ChooseRead(LPixelFormat format) -> uint32_t (*)(const uint8_t*)
{
    switch (format) {
    case BGRA32:
        return LReadPixel<BGRA32>;
    case BGR24:
        return LReadPixel<BGR24>;
    case RGB565:
        return LReadPixel<RGB565, LRoundToByte>;
    case ARGB1555:
        return LReadPixel<ARGB1555, LRoundToByte>;
    case RGB555:
        return LReadPixel<RGB555, LRoundToByte>;
    case RGBA32:
        return LReadPixel<RGBA32>;
    case RGB24:
        return LReadPixel<RGB24>;
    case Index8:
        return [](const uint8_t* pixel) -> uint32_t { return *pixel; };
    default:
        return [](const uint8_t*) { return kMagenta; };
    }
}

static auto ChooseWrite(LPixelFormat format) -> void (*)(uint8_t*, uint32_t)
{
    switch (format) {
    case BGRA32:
        return LWritePixel<BGRA32>;
    case BGR24:
        return LWritePixel<BGR24>;
    case RGB565:
        return LWritePixel<RGB565>;
    case ARGB1555:
    case RGB555:
        return LWritePixel<ARGB1555>;
    case RGBA32:
        return LWritePixel<RGBA32>;
    case RGB24:
        return LWritePixel<RGB24>;
    case Index8:
        return [](uint8_t* pixel, uint32_t index) { *pixel = index; };
    default:
        return [](uint8_t*, uint32_t) {};
    }
}

static LRectangle WholeArea(const LImageBuffer& buffer)
{
    return {0, 0, buffer.GetWidth(), buffer.GetHeight()};
}

LImagePixelReader::LImagePixelReader(const LImageBuffer& buffer, LPixelOrder order)
    : LImagePixelReader(buffer, WholeArea(buffer), order)
{
}

LImagePixelReader::LImagePixelReader(const LImageBuffer& buffer, const LRectangle& area, LPixelOrder order)
    : m_read(ChooseRead(buffer.GetPixelFormat()))
{
    if (!buffer.IsValid() || area.left < 0 || area.top < 0 || area.left >= area.right || area.top >= area.bottom ||
        area.right > buffer.GetWidth() || area.bottom > buffer.GetHeight())
        return;

    const ptrdiff_t right = LBytesPerPixel(buffer.GetPixelFormat());
    const ptrdiff_t down = buffer.GetStride();
    const ptrdiff_t to_right_edge = (area.Width() - 1) * right;
    const ptrdiff_t to_bottom_edge = (area.Height() - 1) * down;
    const uint32_t width = area.Width();
    const uint32_t height = area.Height();
    struct Way {
        ptrdiff_t start, pixel_step, row_step;
        uint32_t row_length;
    };
    // For the rows ABC and DEF, TurnedLeft starts at C, steps down and then goes left: CF, BE, AD.
    // Quarter turns and diagonal mirrors walk along columns, so their row length is the height.
    const Way way = [&]() -> Way {
        switch (order) {
        case LPixelOrder::Upright:
            break;
        case LPixelOrder::TurnedLeft:
            return {to_right_edge, down, -right, height};
        case LPixelOrder::TurnedAround:
            return {to_right_edge + to_bottom_edge, -right, -down, width};
        case LPixelOrder::TurnedRight:
            return {to_bottom_edge, -down, right, height};
        case LPixelOrder::MirroredOnMainDiagonal:
            return {0, down, right, height};
        case LPixelOrder::TopToBottom:
            return {to_bottom_edge, right, -down, width};
        case LPixelOrder::MirroredOnOtherDiagonal:
            return {to_right_edge + to_bottom_edge, -down, -right, height};
        case LPixelOrder::LeftToRight:
            return {to_right_edge, -right, down, width};
        }
        return {0, right, down, width};
    }();

    m_origin = m_current = buffer.GetRow(area.top) + area.left * right + way.start;
    m_pixel_step = way.pixel_step;
    m_row_step = way.row_step;
    m_row_length = way.row_length;
    // Widened first, since a product such as 65536 * 65536 doesn't fit into 32 bits.
    m_count = uint64_t(width) * height;
}

void LImagePixelReader::Prev()
{
    // Before the first pixel the index becomes the largest number, which HasMore rejects, so a
    // backward loop ends. Next stays put then, and only Seek leads back. From the end, where the
    // index equals the count, Prev reaches the last pixel.
    if (m_index == 0 || m_index > m_count) {
        m_index = UINT64_MAX;
        return;
    }
    --m_index;
    m_current -= m_pixel_step;
    // From column 0 it goes to the end of the row before. With 3 pixels of 4 bytes and a stride of
    // 16, the offset 16 becomes 12 and then 12 - (16 - 12) = 8, the third pixel.
    if (m_column-- == 0) {
        m_column = m_row_length - 1;
        m_current -= m_row_step - m_pixel_step * ptrdiff_t(m_row_length);
    }
}

// Column and row count along the chosen order, not in the picture. The column must be below the
// row length, since Next looks for the exact end of a row.
void LImagePixelReader::Seek(uint32_t column, uint32_t row)
{
    m_column = column;
    m_index = uint64_t(row) * m_row_length + column;
    m_current = m_origin + row * m_row_step + column * m_pixel_step;
}

size_t LImagePixelReader::ReadPixels(uint32_t* pixels, size_t count)
{
    size_t done = 0;
    // Stops after the last pixel, so a result below `count` means that there are no more.
    for (; done < count && HasMore(); ++done, Next())
        pixels[done] = ReadPixel();
    return done;
}

// Runs as an argument of the base class, before that takes an address from the buffer. If the
// memory changed later, the address would be stale.
static const LImageBuffer& WithMemory(LImageBuffer& buffer)
{
    buffer.MakeWritable();
    return buffer;
}

LImagePixelWriter::LImagePixelWriter(LImageBuffer& buffer, LPixelOrder order)
    : LImagePixelWriter(buffer, WholeArea(buffer), order)
{
}

LImagePixelWriter::LImagePixelWriter(LImageBuffer& buffer, const LRectangle& area, LPixelOrder order)
    : LImagePixelReader(WithMemory(buffer), area, order), m_write(ChooseWrite(buffer.GetPixelFormat()))
{
}
