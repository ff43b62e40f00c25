/*
 * Writes a HEIF picture with libheif: the pixels go into an interleaved RGB plane, are encoded as
 * HEVC and saved. The orientation is only passed on as an option; the pixels are copied as they
 * lie in the image.
 */
#include "phone_photo.h"

#include "image/buffers/pixel_iterator.h"

#include <gtest/gtest.h>
#include <libheif/heif_cxx.h>

void WritePhonePhoto(const LImageBuffer& image, const std::string& path, int orientation)
{
    heif::Image picture;
    picture.create(image.GetWidth(), image.GetHeight(), heif_colorspace_RGB, heif_chroma_interleaved_RGB);
    picture.add_plane(heif_channel_interleaved, image.GetWidth(), image.GetHeight(), 8);
    int stride = 0;
    uint8_t* const pixels = picture.get_plane(heif_channel_interleaved, &stride);
    LImagePixelReader reader(image);
    for (int y = 0; y < image.GetHeight(); ++y) {
        for (int x = 0; x < image.GetWidth(); ++x, reader.Next()) {
            // ReadPixel gives 0xAARRGGBB, so shifts by 16, 8 and 0 yield red, green and blue. Rows
            // start at multiples of the stride, which may be more than three times the width.
            for (int i = 0; i < 3; ++i)
                pixels[y * stride + 3 * x + i] = uint8_t(reader.ReadPixel() >> (16 - 8 * i));
        }
    }
    heif::Context file;
    heif::Encoder encoder(heif_compression_HEVC);
    encoder.set_lossy_quality(100);
    heif::Context::EncodingOptions options;
    options.image_orientation = heif_orientation(orientation);
    options.macOS_compatibility_workaround = false; // odd sizes are cut from even ones
    file.encode_image(picture, encoder, options);
    file.write_to_file(path);
}
