/*
 * Copies a picture into an image of libheif, has it encoded as HEVC and writes the finished file
 * to the sink. encodeHeif() leads through these steps, with copyOf() for the pixels and write() as
 * the way back from libheif to the sink. The sink gets nothing before the encoding has succeeded.
 */
#include "platform/pictures/channels.h"
#include "platform/pictures/encode.h"
#include "platform/pictures/heif_library.h"

#include <memory>

namespace platform {

namespace {

bool succeeds(const heif_error& error)
{
    return error.code == heif_error_Ok;
}

template<class Object>
using Owner = std::unique_ptr<Object, void (*)(Object*)>;

// Gives an empty owner when libheif cannot create the image or its plane; encodeHeif() tests for
// that before it encodes.
Owner<const heif_image> copyOf(const PictureToEncode& picture)
{
    heif_image* image = nullptr;
    const heif_chroma chroma = picture.hasAlpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB;
    const bool created =
        succeeds(libHeif().heif_image_create(picture.width, picture.height, heif_colorspace_RGB, chroma, &image));
    // Takes the image over before the plane is added, so that it is released when that fails. If
    // there is no image, the owner is null and releases nothing.
    Owner<const heif_image> owner(image, libHeif().heif_image_release);
    if (!created ||
        !succeeds(libHeif().heif_image_add_plane(image, heif_channel_interleaved, picture.width, picture.height, 8)))
        return {nullptr, libHeif().heif_image_release};

    int stride = 0;
    uint8_t* const pixels = libHeif().heif_image_get_plane(image, heif_channel_interleaved, &stride);
    // The stride may be larger than the pixels of a row need, so each row's start is computed from
    // it. Rows are asked for from top to bottom, as PictureToEncode requires.
    for (int32_t y = 0; y < picture.height; ++y)
        exchangeRedAndBlue(
            pixels + y * ptrdiff_t(stride), picture.row(y), size_t(picture.width), picture.hasAlpha ? 4 : 3);
    return owner;
}

// libheif calls this with the pointer that was given to heif_context_write(), here the address of
// the sink. The message is a literal and so outlives the call.
heif_error write(heif_context*, const void* data, size_t size, void* sink)
{
    if (static_cast<PictureSink*>(sink)->write(data, size))
        return {heif_error_Ok, heif_suberror_Unspecified, ""};
    return {heif_error_Encoding_error, heif_suberror_Cannot_write_output_data, "The disk is full"};
}

} // namespace

bool encodeHeif(PictureSink& sink, const PictureToEncode& picture, int quality)
{
    if (!openLibrary<HeifLibrary>())
        return false;
    const Owner<heif_context> context(libHeif().heif_context_alloc(), libHeif().heif_context_free);
    heif_encoder* found = nullptr;
    if (!succeeds(libHeif().heif_context_get_encoder_for_format(context.get(), heif_compression_HEVC, &found)))
        return false;
    // Declared after the context, and therefore released before it.
    const Owner<heif_encoder> encoder(found, libHeif().heif_encoder_release);
    libHeif().heif_encoder_set_lossy_quality(found, quality);

    const Owner<const heif_image> image = copyOf(picture);
    heif_writer writer = {.writer_api_version = 1, .write = write};
    // Each step runs only when the one before has succeeded.
    return image &&
           succeeds(libHeif().heif_context_encode_image(context.get(), image.get(), found, nullptr, nullptr)) &&
           succeeds(libHeif().heif_context_write(context.get(), &writer, &sink));
}

} // namespace platform
