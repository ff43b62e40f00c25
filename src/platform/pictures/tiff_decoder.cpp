/*
 * Decodes a TIFF with libtiff into BGRA pixels with a straight alpha, one strip or one row of
 * tiles at a time. open() lets libtiff read from a PictureSource, begin() prepares its RGBA
 * conversion, and decode() has each piece written into the receiver's memory and corrected there.
 * The picture is not turned; its orientation goes to the receiver among the facts. The source has
 * to outlive the TIFF, and the TIFF the TiffDecoder.
 */
#include "platform/pictures/channels.h"
#include "platform/pictures/decode.h"
#include "platform/pictures/tiff_library.h"
#include "platform/pictures/tiff_options.h"

#include <algorithm>
#include <vector>

namespace platform {

namespace {

class TiffDecoder {
public:
    TiffDecoder(TIFF* tiff, PictureReceiver& receiver) : m_tiff(tiff), m_receiver(receiver) {}
    ~TiffDecoder()
    {
        // Before a successful TIFFRGBAImageBegin, m_image holds nothing that could be freed.
        if (m_is_begun)
            libTiff().TIFFRGBAImageEnd(&m_image);
    }
    TiffDecoder(const TiffDecoder&) = delete;

    PictureResult decode();

private:
    template<class Value>
    Value field(uint32_t tag) const
    {
        // TIFFGetFieldDefaulted takes variable arguments, so Value has to be the very type that
        // libtiff writes for the tag. A tag with neither value nor default gives 0.
        Value value = {};
        libTiff().TIFFGetFieldDefaulted(m_tiff, tag, &value);
        return value;
    }

    void keepStraightAlpha();
    bool begin();
    uint32_t rowsAtOnce() const;
    PictureFacts facts() const;
    void convertToBGRA(uint8_t* pixels, size_t pixel_count) const;

    TIFF* m_tiff;
    PictureReceiver& m_receiver;
    TIFFRGBAImage m_image;
    bool m_is_begun = false;
    bool m_is_premultiplied = false;
    bool m_has_selection = false; // in place of an alpha
};

// libtiff multiplies the colours by an alpha that stands beside them, which loses what is faint. It leaves them alone
// when it takes them for multiplied already.
void TiffDecoder::keepStraightAlpha()
{
    uint16_t count = 0;
    uint16_t* kinds = nullptr;
    libTiff().TIFFGetFieldDefaulted(m_tiff, TIFFTAG_EXTRASAMPLES, &count, &kinds);
    if (count == 0)
        return;
    m_is_premultiplied = kinds[0] == EXTRASAMPLE_ASSOCALPHA;
    m_has_selection = kinds[0] == EXTRASAMPLE_UNSPECIFIED;
    if (kinds[0] == EXTRASAMPLE_UNASSALPHA) {
        // This changes what libtiff holds in memory, not the file. kinds points to an array of
        // libtiff's that TIFFSetField replaces, so it is given a copy. m_is_premultiplied stays
        // false, and convertToBGRA() leaves these colours alone too.
        std::vector<uint16_t> changed(kinds, kinds + count);
        changed[0] = EXTRASAMPLE_ASSOCALPHA;
        libTiff().TIFFSetField(m_tiff, TIFFTAG_EXTRASAMPLES, count, changed.data());
    }
}

bool TiffDecoder::begin()
{
    char reason[1024];
    keepStraightAlpha();
    m_is_begun = libTiff().TIFFRGBAImageOK(m_tiff, reason) && libTiff().TIFFRGBAImageBegin(&m_image, m_tiff, 1, reason);
    // libtiff turns pictures only halfway: they are read as they lie.
    m_image.orientation = m_image.req_orientation = ORIENTATION_TOPLEFT;
    return m_is_begun;
}

// What libtiff unpacks together.
uint32_t TiffDecoder::rowsAtOnce() const
{
    const uint32_t rows = field<uint32_t>(libTiff().TIFFIsTiled(m_tiff) ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP);
    // The default for rows per strip is the largest uint32_t, which becomes the height. A 0
    // becomes 1, or decode() would never move on.
    return std::clamp(rows, 1u, m_image.height);
}

PictureFacts TiffDecoder::facts() const
{
    PictureFacts facts;
    facts.width = int32_t(m_image.width);
    facts.height = int32_t(m_image.height);
    facts.bitsPerPixel = m_image.bitspersample * m_image.samplesperpixel;
    facts.orientation = std::clamp<int>(field<uint16_t>(TIFFTAG_ORIENTATION), 1, 8);
    const uint16_t unit = field<uint16_t>(TIFFTAG_RESOLUTIONUNIT);
    if (unit != RESUNIT_NONE) {
        // 118.11 dots per centimetre x 2.54 make 300 per inch. Without a unit the numbers are only
        // a ratio, and the facts stay as they were.
        const double units_per_inch = unit == RESUNIT_CENTIMETER ? 2.54 : 1;
        facts.xDotsPerInch = field<float>(TIFFTAG_XRESOLUTION) * units_per_inch;
        facts.yDotsPerInch = field<float>(TIFFTAG_YRESOLUTION) * units_per_inch;
    }
    const uint64_t piece =
        libTiff().TIFFIsTiled(m_tiff) ? libTiff().TIFFTileSize64(m_tiff) : libTiff().TIFFStripSize64(m_tiff);
    // With separate planes a piece holds one sample of each pixel, so a piece of every plane is
    // needed at once.
    facts.workingMemory = piece * (m_image.isContig ? 1 : m_image.samplesperpixel);
    return facts;
}

void TiffDecoder::convertToBGRA(uint8_t* pixels, size_t pixel_count) const
{
    exchangeRedAndBlue(pixels, pixels, pixel_count);
    if (m_is_premultiplied)
        makeAlphaStraight(pixels, pixel_count);
    for (size_t i = 0; m_has_selection && i < pixel_count; i++)
        pixels[4 * i + 3] = 0xFF;
}

PictureResult TiffDecoder::decode()
{
    if (!begin())
        return PictureResult::failed;
    uint8_t* const pixels = m_receiver.begin(facts());
    if (!pixels)
        return PictureResult::failed;
    const size_t row_size = 4 * size_t(m_image.width);
    const uint32_t rows_at_once = rowsAtOnce();
    for (uint32_t y = 0; y < m_image.height; y += rows_at_once) {
        if (!m_receiver.goOn(double(y) / m_image.height))
            return PictureResult::cancelled;
        uint8_t* const rows = pixels + y * row_size;
        // 100 rows in strips of 64 are read as 64 and 36. Steps of whole strips keep libtiff from
        // unpacking the same one twice.
        const uint32_t count = std::min(rows_at_once, m_image.height - y);
        m_image.row_offset = int(y);
        if (!libTiff().TIFFRGBAImageGet(&m_image, reinterpret_cast<uint32_t*>(rows), m_image.width, count))
            return PictureResult::failed;
        convertToBGRA(rows, count * size_t(m_image.width));
    }
    return PictureResult::done;
}

PictureSource& sourceOf(thandle_t data)
{
    return *static_cast<PictureSource*>(data);
}

toff_t seek(thandle_t data, toff_t offset, int whence)
{
    PictureSource& source = sourceOf(data);
    // A negative offset comes as a huge toff_t, and the sum wraps round to the right place: from
    // 100, an offset of -10 gives 90. The true position is returned, so libtiff notices a seek
    // that failed.
    const uint64_t start = whence == SEEK_CUR ? source.position() : whence == SEEK_END ? source.size() : 0;
    source.seek(start + offset);
    return source.position();
}

TIFF* open(PictureSource& source)
{
    const auto read = [](thandle_t data, void* out, tmsize_t size) {
        return tmsize_t(sourceOf(data).read(out, size_t(size)));
    };
    const auto write = [](thandle_t, void*, tmsize_t) { return tmsize_t(-1); };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t data) { return toff_t(sourceOf(data).size()); };
    // The m in the mode turns memory mapping off, for which no functions are given. The options
    // are freed at the end of this statement, when libtiff has taken what it needs from them.
    return libTiff().TIFFClientOpenExt(
        "picture", "rm", &source, read, write, seek, close, size, nullptr, nullptr, safeTiffOptions().get());
}

} // namespace

PictureResult decodeTiff(PictureSource& source, PictureReceiver& receiver)
{
    if (!openLibrary<TiffLibrary>())
        return PictureResult::failed;
    const std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(open(source), libTiff().TIFFClose);
    return tiff ? TiffDecoder(tiff.get(), receiver).decode() : PictureResult::failed;
}

} // namespace platform
