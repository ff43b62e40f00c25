/*
 * Encodes a picture as JPEG, row by row, and sends the bytes to the sink through a buffer of 64
 * KiB. encode() sets libjpeg up, lets describe() choose the settings and then passes on the rows.
 * libjpeg calls startBuffer(), emptyBuffer() and finish() as the output begins, fills the buffer
 * and ends. An error in libjpeg or a sink that refuses bytes ends in fail(), which jumps back to
 * the setjmp() in encode().
 */
#include "platform/pictures/encode.h"

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <cstdio> // jpeglib.h needs it before

#include <jpeglib.h>

namespace platform {

namespace {

// libjpeg leaves by longjmp when it fails. So nothing here has a destructor that could be missed, but the members.
class JpegEncoder {
public:
    JpegEncoder(PictureSink& sink, const PictureToEncode& picture);
    ~JpegEncoder() { jpeg_destroy_compress(&m_jpeg); }
    JpegEncoder(const JpegEncoder&) = delete;

    bool encode(int quality);

private:
    static void fail(j_common_ptr jpeg);
    static boolean emptyBuffer(j_compress_ptr jpeg);
    static void finish(j_compress_ptr jpeg);

    void startBuffer();
    void write(size_t byte_count);
    void describe(int quality);

    PictureSink& m_sink;
    // Only a reference: the picture has to live as long as the encoder.
    const PictureToEncode& m_picture;
    jpeg_compress_struct m_jpeg = {};
    jpeg_error_mgr m_errors = {};
    jpeg_destination_mgr m_writer = {};
    std::jmp_buf m_failure;
    uint8_t m_buffer[1 << 16];
};

JpegEncoder& encoderOf(void* jpeg)
{
    return *static_cast<JpegEncoder*>(j_common_ptr(jpeg)->client_data);
}

JpegEncoder::JpegEncoder(PictureSink& sink, const PictureToEncode& picture) : m_sink(sink), m_picture(picture)
{
    m_jpeg.err = jpeg_std_error(&m_errors);
    m_jpeg.client_data = this;
    m_errors.error_exit = fail;
    m_errors.output_message = [](j_common_ptr) {};
}

void JpegEncoder::fail(j_common_ptr jpeg)
{
    std::longjmp(encoderOf(jpeg).m_failure, 1);
}

void JpegEncoder::startBuffer()
{
    m_writer.next_output_byte = m_buffer;
    m_writer.free_in_buffer = sizeof m_buffer;
}

void JpegEncoder::write(size_t byte_count)
{
    // Jumps out through libjpeg as its own errors do, so encode() returns false at the first
    // failed write.
    if (!m_sink.write(m_buffer, byte_count))
        fail(j_common_ptr(&m_jpeg));
}

boolean JpegEncoder::emptyBuffer(j_compress_ptr jpeg)
{
    JpegEncoder& self = encoderOf(jpeg);
    // libjpeg wants the whole buffer written here, whatever free_in_buffer says at this moment.
    self.write(sizeof self.m_buffer);
    self.startBuffer();
    return TRUE;
}

void JpegEncoder::finish(j_compress_ptr jpeg)
{
    JpegEncoder& self = encoderOf(jpeg);
    // What has gathered since the buffer was last emptied: with 60000 bytes free it is 65536 -
    // 60000 = 5536.
    self.write(sizeof self.m_buffer - self.m_writer.free_in_buffer);
}

void JpegEncoder::describe(int quality)
{
    m_jpeg.image_width = JDIMENSION(m_picture.width);
    m_jpeg.image_height = JDIMENSION(m_picture.height);
    m_jpeg.input_components = 4;
    // Four bytes for a pixel, the last of which libjpeg ignores; the alpha is thus dropped without
    // a copy of the row.
    m_jpeg.in_color_space = JCS_EXT_BGRX;
    // Needs the input's colour space from above, and resets quality, sampling and density; so
    // these have to be set after it. A negative quality leaves the default in place.
    jpeg_set_defaults(&m_jpeg);
    if (quality >= 0)
        jpeg_set_quality(&m_jpeg, quality, TRUE);

    // Colours at half the resolution are seen in texts and on buttons.
    constexpr int kGoodQuality = 90;
    // Component 0 is the brightness. By default it is sampled 2 x 2 against 1 x 1 for the colours;
    // with 1 x 1 everywhere the colours keep the full resolution.
    if (quality >= kGoodQuality)
        m_jpeg.comp_info[0].h_samp_factor = m_jpeg.comp_info[0].v_samp_factor = 1;

    constexpr double metres_per_inch = 0.0254;
    // 11811 dots per metre become 299.9994, rounded to 300. An unknown resolution stays 0 and
    // isn't written.
    const long dots_per_inch = std::lround(m_picture.dotsPerMetre * metres_per_inch);
    if (dots_per_inch > 0) {
        m_jpeg.density_unit = 1;
        // The fields in the file have 16 bits, so larger values are capped.
        m_jpeg.X_density = m_jpeg.Y_density = UINT16(std::min(dots_per_inch, 65535l));
    }
}

bool JpegEncoder::encode(int quality)
{
    // Returns 0 at first, and 1 after fail(). It has to come before any call of libjpeg, since
    // each of them may fail.
    if (setjmp(m_failure) != 0)
        return false;
    jpeg_create_compress(&m_jpeg);
    // Set after jpeg_create_compress(), which clears everything but the error handler and
    // client_data.
    m_writer.init_destination = [](j_compress_ptr jpeg) { encoderOf(jpeg).startBuffer(); };
    m_writer.empty_output_buffer = emptyBuffer;
    m_writer.term_destination = finish;
    m_jpeg.dest = &m_writer;
    describe(quality);

    jpeg_start_compress(&m_jpeg, TRUE);
    while (m_jpeg.next_scanline < m_jpeg.image_height) {
        // libjpeg's interface asks for rows that aren't const, though it only reads them.
        auto* row = const_cast<JSAMPROW>(m_picture.row(int32_t(m_jpeg.next_scanline)));
        jpeg_write_scanlines(&m_jpeg, &row, 1);
    }
    // Writes the remaining bytes through finish(), so a failure there also makes the answer false.
    jpeg_finish_compress(&m_jpeg);
    return true;
}

} // namespace

bool encodeJpeg(PictureSink& sink, const PictureToEncode& picture, int quality)
{
    return JpegEncoder(sink, picture).encode(quality);
}

} // namespace platform
