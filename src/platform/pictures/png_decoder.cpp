/*
 * Decodes a PNG from a PictureSource into BGRA pixels of 4 bytes in memory that the
 * PictureReceiver provides. The header is read first, the receiver gets its facts and answers with
 * the memory, and only then are the conversions set and the rows read. Errors of libpng and of the
 * source take one way: png_error, fail() and a jump back into decode(), which returns failed. Each
 * picture has a PngDecoder of its own.
 */
#include "platform/pictures/decode.h"
#include "platform/pictures/exif.h"

#include <csetjmp>

#include <png.h>

namespace platform {

namespace {

// libpng leaves by longjmp when it fails. So nothing here has a destructor that could be missed, but the members.
class PngDecoder {
public:
    PngDecoder(PictureSource& source, PictureReceiver& receiver);
    ~PngDecoder() { png_destroy_read_struct(&m_png, &m_info, nullptr); }
    PngDecoder(const PngDecoder&) = delete;

    PictureResult decode();

private:
    static void read(png_structp png, png_bytep out, size_t byte_count);
    [[noreturn]] static void fail(png_structp png, png_const_charp message);

    PictureFacts facts() const;
    int convertToBGRA(); // how many times the rows come
    PictureResult decodeRows(uint8_t* pixels, int pass_count);

    PictureSource& m_source;
    PictureReceiver& m_receiver;
    png_structp m_png;
    png_infop m_info = nullptr;
    std::jmp_buf m_failure;
};

PngDecoder::PngDecoder(PictureSource& source, PictureReceiver& receiver)
    : m_source(source)
    , m_receiver(receiver)
    , m_png(png_create_read_struct(PNG_LIBPNG_VER_STRING, this, fail, [](png_structp, png_const_charp) {}))
{
    if (m_png)
        m_info = png_create_info_struct(m_png);
}

void PngDecoder::read(png_structp png, png_bytep out, size_t byte_count)
{
    auto* self = static_cast<PngDecoder*>(png_get_io_ptr(png));
    if (self->m_source.read(out, byte_count) < byte_count)
        png_error(png, "The file ends too early");
}

void PngDecoder::fail(png_structp png, png_const_charp)
{
    // libpng does not allow its error function to return. The jump lands at the setjmp in
    // decode(), so decode() must still be running.
    std::longjmp(static_cast<PngDecoder*>(png_get_error_ptr(png))->m_failure, 1);
}

PictureFacts PngDecoder::facts() const
{
    PictureFacts facts;
    facts.width = int32_t(png_get_image_width(m_png, m_info));
    facts.height = int32_t(png_get_image_height(m_png, m_info));
    // This is the depth in the file, such as 16 x 4 = 64, or 8 x 1 = 8 for a palette. It has to be
    // read before convertToBGRA(), where png_read_update_info changes the info.
    facts.bitsPerPixel = png_get_bit_depth(m_png, m_info) * png_get_channels(m_png, m_info);
    constexpr double metres_per_inch = 0.0254;
    facts.xDotsPerInch = png_get_x_pixels_per_meter(m_png, m_info) * metres_per_inch;
    facts.yDotsPerInch = png_get_y_pixels_per_meter(m_png, m_info) * metres_per_inch;
    png_uint_32 exif_size = 0;
    png_bytep exif = nullptr;
    if (png_get_eXIf_1(m_png, m_info, &exif_size, &exif))
        readExif({exif, exif_size}, facts);
    return facts;
}

int PngDecoder::convertToBGRA()
{
    // Palettes, grey below 8 bits and a transparent colour are widened, 16 bits become 8, and a
    // fourth byte of 255 is added where there is no alpha. So each pixel takes the 4 bytes that
    // decodeRows() counts on.
    png_set_expand(m_png);
    png_set_scale_16(m_png);
    png_set_gray_to_rgb(m_png);
    png_set_bgr(m_png);
    png_set_add_alpha(m_png, 255, PNG_FILLER_AFTER);
    const int pass_count = png_set_interlace_handling(m_png);
    png_read_update_info(m_png, m_info);
    return pass_count;
}

PictureResult PngDecoder::decodeRows(uint8_t* pixels, int pass_count)
{
    const size_t row_size = 4 * size_t(png_get_image_width(m_png, m_info));
    const int32_t height = int32_t(png_get_image_height(m_png, m_info));
    for (int pass = 0; pass < pass_count; ++pass) {
        for (int32_t y = 0; y < height; ++y) {
            // Row 50 of 100 in pass 3 of 7, counted from 0, gives (3 + 0.5) / 7 = 0.5.
            if (!m_receiver.goOn((pass + double(y) / height) / pass_count))
                return PictureResult::cancelled;
            // Interlaced pictures go over the same rows 7 times, and libpng adds the pixels of
            // each pass to what the earlier ones left there.
            png_read_row(m_png, pixels + y * row_size, nullptr);
        }
    }
    return PictureResult::done;
}

PictureResult PngDecoder::decode()
{
    if (!m_info || setjmp(m_failure) != 0)
        return PictureResult::failed;
    png_set_read_fn(m_png, this, read);
    png_read_info(m_png, m_info);
    uint8_t* const pixels = m_receiver.begin(facts());
    if (!pixels)
        return PictureResult::failed;
    const int pass_count = convertToBGRA();
    return decodeRows(pixels, pass_count);
}

} // namespace

PictureResult decodePng(PictureSource& source, PictureReceiver& receiver)
{
    return PngDecoder(source, receiver).decode();
}

} // namespace platform
