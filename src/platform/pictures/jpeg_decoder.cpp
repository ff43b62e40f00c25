/*
 * Decodes a JPEG file row by row into the receiver's memory, as BGRA. decode() reads the header,
 * checks that the file can hold such a picture, tells the receiver the facts and then fetches the
 * rows. Meanwhile libjpeg calls back: fillBuffer() and skip() supply bytes from the source, and
 * report() passes the progress on. Failure and cancelling both end in leave(), which jumps out of
 * libjpeg back to the setjmp() in decode().
 */
#include "platform/pictures/decode.h"
#include "platform/pictures/exif.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio> // jpeglib.h needs it before
#include <cstring>

#include <jpeglib.h>

namespace platform {

namespace {

constexpr int kExifMarker = JPEG_APP0 + 1;

// libjpeg leaves by longjmp when it fails. So nothing here has a destructor that could be missed, but the members.
class JpegDecoder {
public:
    JpegDecoder(PictureSource& source, PictureReceiver& receiver);
    // Does nothing when decode() has not yet created the decompressor, since m_jpeg begins with
    // zeros.
    ~JpegDecoder() { jpeg_destroy_decompress(&m_jpeg); }
    JpegDecoder(const JpegDecoder&) = delete;

    PictureResult decode();

    // Not for done: its value is 0, which longjmp() turns into 1, and that is cancelled. It may be
    // called only while decode() is running, as m_exit is set there.
    [[noreturn]] void leave(PictureResult result) { std::longjmp(m_exit, int(result)); }

private:
    static boolean fillBuffer(j_decompress_ptr jpeg);
    static void skip(j_decompress_ptr jpeg, long byte_count);
    static void report(j_common_ptr jpeg);

    bool holdsItsPicture() const;
    PictureFacts facts();
    void chooseColors();
    void convertInks(uint8_t* row) const;
    void decodeRows(uint8_t* pixels);

    PictureSource& m_source;
    PictureReceiver& m_receiver;
    jpeg_decompress_struct m_jpeg = {};
    jpeg_error_mgr m_errors = {};
    jpeg_source_mgr m_reader = {};
    jpeg_progress_mgr m_progress = {};
    std::jmp_buf m_exit;
    uint8_t m_buffer[1 << 16];
};

JpegDecoder& decoderOf(j_common_ptr jpeg)
{
    return *static_cast<JpegDecoder*>(jpeg->client_data);
}

JpegDecoder::JpegDecoder(PictureSource& source, PictureReceiver& receiver) : m_source(source), m_receiver(receiver)
{
    // The error handler and client_data have to be there before jpeg_create_decompress(), which
    // can fail already. It keeps these two and clears the rest of m_jpeg.
    m_jpeg.err = jpeg_std_error(&m_errors);
    m_errors.error_exit = [](j_common_ptr jpeg) { decoderOf(jpeg).leave(PictureResult::failed); };
    m_errors.output_message = [](j_common_ptr) {};
    m_progress.progress_monitor = report;
    m_jpeg.client_data = this;
}

boolean JpegDecoder::fillBuffer(j_decompress_ptr jpeg)
{
    JpegDecoder& self = decoderOf(j_common_ptr(jpeg));
    size_t count = self.m_source.read(self.m_buffer, sizeof self.m_buffer);
    if (count == 0) {
        // A file that breaks off shows what there is; the rest stays grey.
        self.m_buffer[0] = 0xFF;
        // A made-up end marker, so that libjpeg finishes instead of asking for more bytes again
        // and again.
        self.m_buffer[1] = JPEG_EOI;
        count = 2;
    }
    self.m_reader.next_input_byte = self.m_buffer;
    self.m_reader.bytes_in_buffer = count;
    return TRUE;
}

// The source already stands behind the buffer, so only what goes beyond the buffer is skipped
// there. For 100 bytes with 30 left in the buffer, the source moves on by 70; the buffer is then
// empty and libjpeg calls fillBuffer(). A skip beyond the end stops at the end, where fillBuffer()
// supplies the end marker.
void JpegDecoder::skip(j_decompress_ptr jpeg, long byte_count)
{
    if (byte_count <= 0)
        return;
    JpegDecoder& self = decoderOf(j_common_ptr(jpeg));
    const size_t in_buffer = std::min(size_t(byte_count), self.m_reader.bytes_in_buffer);
    self.m_reader.next_input_byte += in_buffer;
    self.m_reader.bytes_in_buffer -= in_buffer;
    if (size_t(byte_count) > in_buffer)
        self.m_source.seek(std::min(self.m_source.position() + byte_count - in_buffer, self.m_source.size()));
}

void JpegDecoder::report(j_common_ptr jpeg)
{
    constexpr int kMostScans = 500; // a small file could ask for a large picture to be gone through for hours
    JpegDecoder& self = decoderOf(jpeg);
    if (self.m_jpeg.input_scan_number > kMostScans)
        self.leave(PictureResult::failed);
    const jpeg_progress_mgr& progress = self.m_progress;
    // The part of the current pass that is done. With one of two passes completed and the second
    // at half, the receiver hears (1 + 0.5) / 2 = 0.75.
    const double pass = progress.pass_limit > 0 ? double(progress.pass_counter) / progress.pass_limit : 0;
    if (!self.m_receiver.goOn((progress.completed_passes + pass) / std::max(progress.total_passes, 1)))
        self.leave(PictureResult::cancelled);
}

// The coding spends a bit on each block at least. A file with fewer claims a size that it doesn't have.
bool JpegDecoder::holdsItsPicture() const
{
    uint64_t blocks = 0;
    for (int i = 0; i < m_jpeg.num_components; ++i)
        blocks += uint64_t(m_jpeg.comp_info[i].width_in_blocks) * m_jpeg.comp_info[i].height_in_blocks;
    // Eight blocks need at least one byte: a grey picture of 8000 x 8000 pixels has 1000 x 1000
    // blocks and so at least 125000 bytes. Arithmetic coding can spend less than a bit on a block,
    // so it is exempt.
    return m_jpeg.arith_code || blocks / 8 <= m_source.size();
}

PictureFacts JpegDecoder::facts()
{
    PictureFacts facts;
    facts.width = int32_t(m_jpeg.image_width);
    facts.height = int32_t(m_jpeg.image_height);
    facts.bitsPerPixel = 8 * m_jpeg.num_components;

    enum { noUnit, perInch, perCentimetre };
    // This comes before the Exif data because readExif() leaves a known resolution alone; so the
    // JFIF header has precedence.
    if (m_jpeg.saw_JFIF_marker && m_jpeg.density_unit != noUnit) {
        const double units_per_inch = m_jpeg.density_unit == perCentimetre ? 2.54 : 1;
        facts.xDotsPerInch = m_jpeg.X_density * units_per_inch;
        facts.yDotsPerInch = m_jpeg.Y_density * units_per_inch;
    }
    // Exif and two zero bytes; the second one is the zero that ends the literal. The TIFF data
    // begins behind them, and its offsets count from there.
    constexpr size_t name_length = 6;
    for (auto* marker = m_jpeg.marker_list; marker; marker = marker->next) {
        if (marker->marker == kExifMarker && marker->data_length > name_length &&
            std::memcmp(marker->data, "Exif\0", name_length) == 0)
            readExif({marker->data + name_length, marker->data_length - name_length}, facts);
    }

    // A file that goes over the picture several times is kept whole until the last one.
    if (jpeg_has_multiple_scans(&m_jpeg)) {
        // All coefficients of all components have to stay in memory, one JBLOCK for each block.
        for (int i = 0; i < m_jpeg.num_components; ++i)
            facts.workingMemory +=
                uint64_t(m_jpeg.comp_info[i].width_in_blocks) * m_jpeg.comp_info[i].height_in_blocks * sizeof(JBLOCK);
    }
    return facts;
}

// Belongs between jpeg_read_header(), which sets a default for the output, and
// jpeg_start_decompress(), which settles it. libjpeg turns YCCK into CMYK but neither of them into
// RGB, so convertInks() does the rest. For other pictures it writes BGRA itself, with full alpha.
void JpegDecoder::chooseColors()
{
    const bool has_inks = m_jpeg.jpeg_color_space == JCS_CMYK || m_jpeg.jpeg_color_space == JCS_YCCK;
    m_jpeg.out_color_space = has_inks ? JCS_CMYK : JCS_EXT_BGRA;
}

// In place, from cyan, magenta, yellow and black. Adobe's programs store all of them inverted.
void JpegDecoder::convertInks(uint8_t* row) const
{
    // After the exclusive or, 255 means no ink in both cases: inverted values stay, and others
    // become 255 minus the value.
    const uint8_t inversion = m_jpeg.saw_Adobe_marker ? 0 : 255;
    for (uint8_t* pixel = row; pixel < row + 4 * size_t(m_jpeg.output_width); pixel += 4) {
        const int black = pixel[3] ^ inversion;
        // Light that one ink and the black let through, as a product up to 65025; the division by
        // 255 below brings it back to a byte. Full cyan without black gives red 0, green 255 and
        // blue 255.
        const int red = (pixel[0] ^ inversion) * black;
        const int green = (pixel[1] ^ inversion) * black;
        const int blue = (pixel[2] ^ inversion) * black;
        pixel[0] = uint8_t((blue + 127) / 255);
        pixel[1] = uint8_t((green + 127) / 255);
        pixel[2] = uint8_t((red + 127) / 255);
        pixel[3] = 255;
    }
}

// CMYK has four bytes for a pixel like BGRA, so libjpeg can write its rows straight to their final
// place, where they are then converted.
void JpegDecoder::decodeRows(uint8_t* pixels)
{
    while (m_jpeg.output_scanline < m_jpeg.output_height) {
        JSAMPROW row = pixels + 4 * size_t(m_jpeg.output_width) * m_jpeg.output_scanline;
        jpeg_read_scanlines(&m_jpeg, &row, 1);
        if (m_jpeg.out_color_space == JCS_CMYK)
            convertInks(row);
    }
}

PictureResult JpegDecoder::decode()
{
    // The first time setjmp() returns 0, which fits neither case, and decoding begins. After
    // leave() it returns a second time, with the result. Returning normally from here lets the
    // destructor free libjpeg's memory.
    switch (setjmp(m_exit)) {
    case int(PictureResult::cancelled):
        return PictureResult::cancelled;
    case int(PictureResult::failed):
        return PictureResult::failed;
    }
    jpeg_create_decompress(&m_jpeg);
    // Progress and source are set only now, as jpeg_create_decompress() would have cleared them.
    m_jpeg.progress = &m_progress;
    m_reader.init_source = [](j_decompress_ptr) {};
    m_reader.fill_input_buffer = fillBuffer;
    m_reader.skip_input_data = skip;
    m_reader.resync_to_restart = jpeg_resync_to_restart;
    m_reader.term_source = [](j_decompress_ptr) {};
    m_jpeg.src = &m_reader;
    // Has to come before the header is read, since libjpeg otherwise drops these markers. The
    // limit is above the length of any marker, so they are kept whole.
    jpeg_save_markers(&m_jpeg, kExifMarker, 0xFFFF);

    jpeg_read_header(&m_jpeg, TRUE);
    if (!holdsItsPicture())
        return PictureResult::failed;
    // Asked only after holdsItsPicture(), so that no memory is requested for a size the file can't
    // have.
    uint8_t* const pixels = m_receiver.begin(facts());
    if (!pixels)
        return PictureResult::failed;
    chooseColors();
    jpeg_start_decompress(&m_jpeg);
    decodeRows(pixels);
    return PictureResult::done;
}

} // namespace

PictureResult decodeJpeg(PictureSource& source, PictureReceiver& receiver)
{
    return JpegDecoder(source, receiver).decode();
}

} // namespace platform
