/*
 * Writes a picture as an RGB or RGBA TIFF through libtiff into a PictureSink. Output lets libtiff
 * treat the sink as a file with an end, though a sink cannot tell its size. describe() has to set
 * the tags before writeRows() sends the rows, and TIFFClose comes last whether or not the rows
 * were written. Output has to live until then.
 */
#include "platform/pictures/channels.h"
#include "platform/pictures/encode.h"
#include "platform/pictures/tiff_library.h"
#include "platform/pictures/tiff_options.h"

#include <algorithm>
#include <vector>

namespace platform {

namespace {

// The end moves on with what is written, and strips are added there.
struct Output {
    PictureSink& sink;
    uint64_t end = 0;
};

Output& outputOf(thandle_t data)
{
    return *static_cast<Output*>(data);
}

tmsize_t write(thandle_t data, void* bytes, tmsize_t size)
{
    Output& output = outputOf(data);
    if (!output.sink.write(bytes, size_t(size)))
        return -1;
    // libtiff goes back to fill in offsets. After 108 bytes, 4 bytes written at position 4 leave
    // the sink at 8, and the end stays 108.
    output.end = std::max(output.end, output.sink.position());
    return size;
}

toff_t seek(thandle_t data, toff_t offset, int whence)
{
    Output& output = outputOf(data);
    const uint64_t start = whence == SEEK_CUR ? output.sink.position() : whence == SEEK_END ? output.end : 0;
    return output.sink.seek(start + offset) ? start + offset : toff_t(-1);
}

TIFF* open(Output& output)
{
    const auto read = [](thandle_t, void*, tmsize_t) { return tmsize_t(-1); };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t data) { return toff_t(outputOf(data).end); };
    return libTiff().TIFFClientOpenExt(
        "picture", "wm", &output, read, write, seek, close, size, nullptr, nullptr, safeTiffOptions().get());
}

void describe(TIFF* tiff, const PictureToEncode& picture)
{
    libTiff().TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, picture.width);
    libTiff().TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, picture.height);
    libTiff().TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    libTiff().TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, picture.hasAlpha ? 4 : 3);
    libTiff().TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    libTiff().TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    // libtiff works out the strip size from the tags above, so it can be asked only after they are
    // set.
    libTiff().TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, libTiff().TIFFDefaultStripSize(tiff, 0));
    if (picture.hasAlpha) {
        const uint16_t straight = EXTRASAMPLE_UNASSALPHA;
        libTiff().TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &straight);
    }
    if (picture.dotsPerMetre > 0) {
        // 11811 dots per metre are 118.11 per centimetre, or 300 per inch. TIFFSetField takes
        // variable arguments and reads a double for these tags.
        const double dots_per_centimetre = picture.dotsPerMetre / 100.0;
        libTiff().TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
        libTiff().TIFFSetField(tiff, TIFFTAG_XRESOLUTION, dots_per_centimetre);
        libTiff().TIFFSetField(tiff, TIFFTAG_YRESOLUTION, dots_per_centimetre);
    }
}

bool writeRows(TIFF* tiff, const PictureToEncode& picture)
{
    const int bytes_per_pixel = picture.hasAlpha ? 4 : 3;
    std::vector<uint8_t> row(size_t(picture.width) * bytes_per_pixel);
    for (int32_t y = 0; y < picture.height; ++y) {
        // The buffer has only 3 bytes per pixel when there is no alpha, and the picture itself
        // stays unchanged.
        exchangeRedAndBlue(row.data(), picture.row(y), size_t(picture.width), bytes_per_pixel);
        if (libTiff().TIFFWriteScanline(tiff, row.data(), uint32_t(y), 0) < 0)
            return false;
    }
    // This writes the last strip and the directory. A full disk has to be noticed here, because
    // TIFFClose returns nothing.
    return libTiff().TIFFFlush(tiff);
}

} // namespace

bool encodeTiff(PictureSink& sink, const PictureToEncode& picture)
{
    if (!openLibrary<TiffLibrary>())
        return false;
    Output output{sink, sink.position()};
    TIFF* const tiff = open(output);
    if (!tiff)
        return false;
    describe(tiff, picture);
    const bool written = writeRows(tiff, picture);
    libTiff().TIFFClose(tiff);
    return written;
}

} // namespace platform
