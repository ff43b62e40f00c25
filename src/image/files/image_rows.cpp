#include "image/files/image_rows.h"

ImageRows::ImageRows(const LImageBuffer& image, LPixelFormat wanted)
{
    if (image.GetPixelFormat() == wanted) {
        m_image = &image;
    } else if (LIsPackedRGBFormat(image.GetPixelFormat())) {
        m_image = &image;
        m_convert = LGetRowConverter(image.GetPixelFormat(), wanted);
        m_row.resize(size_t(image.GetWidth()) * LBytesPerPixel(wanted));
    } else if (m_converted.Create({wanted, image.GetWidth(), image.GetHeight()}) && m_converted.ConvertFrom(image)) {
        m_image = &m_converted;
    }
}

const uint8_t* ImageRows::Row(int32_t y)
{
    const uint8_t* row = m_image->GetRow(y);
    if (!m_convert)
        return row;
    m_convert(m_row.data(), row, size_t(m_image->GetWidth()));
    return m_row.data();
}
