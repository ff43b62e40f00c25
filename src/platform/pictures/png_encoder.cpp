/*
 * Writes a picture with 4 bytes per pixel, blue first, to a PictureSink as an 8-bit PNG with or
 * without alpha. encode() sets the header, writes it, and then passes the rows one by one through
 * libpng to write(). A failure jumps from fail() back into encode(), which returns false and
 * leaves in the sink what was written by then.
 */
#include "platform/pictures/encode.h"

#include <csetjmp>

#include <png.h>

namespace platform {

namespace {

// libpng leaves by longjmp when it fails. So nothing here has a destructor that could be missed, but the members.
class PngEncoder {
public:
    explicit PngEncoder(PictureSink& sink);
    ~PngEncoder() { png_destroy_write_struct(&m_png, &m_info); }
    PngEncoder(const PngEncoder&) = delete;

    bool encode(const PictureToEncode& picture);

private:
    static void write(png_structp png, png_bytep data, size_t byte_count);
    [[noreturn]] static void fail(png_structp png, png_const_charp message);

    void describe(const PictureToEncode& picture);

    PictureSink& m_sink;
    png_structp m_png;
    png_infop m_info = nullptr;
    std::jmp_buf m_failure;
};

PngEncoder::PngEncoder(PictureSink& sink)
    : m_sink(sink)
    , m_png(png_create_write_struct(PNG_LIBPNG_VER_STRING, this, fail, [](png_structp, png_const_charp) {}))
{
    if (m_png)
        m_info = png_create_info_struct(m_png);
}

void PngEncoder::write(png_structp png, png_bytep data, size_t byte_count)
{
    if (!static_cast<PngEncoder*>(png_get_io_ptr(png))->m_sink.write(data, byte_count))
        png_error(png, "The disk is full");
}

void PngEncoder::fail(png_structp png, png_const_charp)
{
    std::longjmp(static_cast<PngEncoder*>(png_get_error_ptr(png))->m_failure, 1);
}

void PngEncoder::describe(const PictureToEncode& picture)
{
    png_set_IHDR(m_png, m_info, png_uint_32(picture.width), png_uint_32(picture.height), 8,
        picture.hasAlpha ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
        PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    if (picture.dotsPerMetre > 0)
        png_set_pHYs(m_png, m_info, picture.dotsPerMetre, picture.dotsPerMetre, PNG_RESOLUTION_METER);
}

bool PngEncoder::encode(const PictureToEncode& picture)
{
    // m_info is null also when m_png is, so one test covers both.
    if (!m_info || setjmp(m_failure) != 0)
        return false;
    // The flush function does nothing but has to be given: without one libpng would take the
    // PngEncoder for a FILE and flush that.
    png_set_write_fn(m_png, this, write, [](png_structp) {});
    describe(picture);
    png_write_info(m_png, m_info);
    png_set_bgr(m_png);
    // This makes libpng drop the fourth byte of each pixel. It goes by the colour type, which it
    // knows only once png_write_info has written the header.
    if (!picture.hasAlpha)
        png_set_filler(m_png, 0, PNG_FILLER_AFTER);
    for (int32_t y = 0; y < picture.height; ++y)
        png_write_row(m_png, picture.row(y));
    png_write_end(m_png, m_info);
    return true;
}

} // namespace

bool encodePng(PictureSink& sink, const PictureToEncode& picture)
{
    return PngEncoder(sink).encode(picture);
}

} // namespace platform
