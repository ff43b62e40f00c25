#pragma once

#include "foundation/rectangle.h"
#include "image/buffers/image_buffer.h"

// The way on which an iterator visits the pixels. Written down from left to right and top to bottom, they show the
// picture ...
enum class LPixelOrder {
    Upright,
    TurnedLeft, // by 90 degrees
    TurnedAround,
    TurnedRight,
    MirroredOnMainDiagonal, // which goes from the top left to the bottom right
    TopToBottom,            // flipped
    MirroredOnOtherDiagonal,
    LeftToRight, // mirrored
};

// Visits the pixels of a picture, or of a rectangle of it, and reads each as a colour 0xAARRGGBB whatever the pixel
// format. An index reads as its number; formats without pixels of their own read as magenta.
class LImagePixelReader {
public:
    explicit LImagePixelReader(const LImageBuffer& buffer, LPixelOrder order = LPixelOrder::Upright);
    // Has no pixels unless the rectangle lies inside the picture.
    LImagePixelReader(const LImageBuffer& buffer, const LRectangle& area, LPixelOrder order = LPixelOrder::Upright);

    bool HasMore() const { return m_index < m_count; }
    void Next()
    {
        if (!HasMore())
            return;
        ++m_index;
        m_current += m_pixel_step;
        if (++m_column == m_row_length) {
            m_column = 0;
            m_current += m_row_step - m_pixel_step * ptrdiff_t(m_row_length);
        }
    }
    void Prev(); // before the first pixel there are no more
    void Seek(uint32_t column, uint32_t row);

    uint32_t ReadPixel() const { return m_read(m_current); }
    size_t ReadPixels(uint32_t* pixels, size_t count); // and goes on; says how many there were

protected:
    const uint8_t* m_current = nullptr;

private:
    using ReadFunction = uint32_t (*)(const uint8_t*);

    ReadFunction m_read;
    const uint8_t* m_origin = nullptr;
    ptrdiff_t m_pixel_step = 0;
    ptrdiff_t m_row_step = 0;
    uint32_t m_row_length = 0;
    uint32_t m_column = 0;
    uint64_t m_index = 0;
    uint64_t m_count = 0;
};

class LImagePixelWriter : public LImagePixelReader {
public:
    explicit LImagePixelWriter(LImageBuffer& buffer, LPixelOrder order = LPixelOrder::Upright);
    LImagePixelWriter(LImageBuffer& buffer, const LRectangle& area, LPixelOrder order = LPixelOrder::Upright);

    void WritePixel(uint32_t argb) { m_write(const_cast<uint8_t*>(m_current), argb); }

private:
    using WriteFunction = void (*)(uint8_t*, uint32_t);

    WriteFunction m_write;
};
