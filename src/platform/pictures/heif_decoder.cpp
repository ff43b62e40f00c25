#include "platform/pictures/channels.h"
#include "platform/pictures/decode.h"
#include "platform/pictures/heif_library.h"

#include <algorithm>
#include <memory>
#include <set>
#include <string_view>

namespace platform {

namespace {

struct HeifFile {
    PictureSource& source;
    std::set<uint64_t> hidden; // positions of bytes that libheif doesn't get to see
};

// Beside a photo lie smaller and additional pictures. iPhones tell of some that they belong to two photos, for which
// libheif 1.15 refuses the whole file. Without their names it leaves these ties alone. Gives where the names begin.
std::set<uint64_t> tiesToSeveralPhotos(PictureSource& source)
{
    constexpr uint64_t head_size = 8, version_size = 4;
    std::set<uint64_t> ties;
    size_t number_size = 2; // of a picture's number
    uint64_t end = source.size();
    for (uint64_t at = 0; at < end;) {
        uint8_t box[head_size + 6] = {}; // its size, its name, and the beginning of what is in it
        if (!source.seek(at) || source.read(box, sizeof box) < head_size)
            break;
        const uint64_t size = uint64_t(box[0]) << 24 | box[1] << 16 | box[2] << 8 | box[3];
        const std::string_view name(reinterpret_cast<const char*>(box) + 4, 4);
        if (size < head_size || size > end - at)
            break;
        if (name == "meta" || name == "iref") { // the ties are in the second, which is in the first
            number_size = box[head_size] == 0 ? 2 : 4;
            end = at + size;
            at += head_size + version_size;
            continue;
        }
        const uint8_t* const count = box + head_size + number_size;
        if ((name == "auxl" || name == "thmb") && (count[0] > 0 || count[1] > 1))
            ties.insert(at + 4);
        at += size;
    }
    return ties;
}

PictureSource& sourceOf(void* data)
{
    return static_cast<HeifFile*>(data)->source;
}

int readBytes(void* out, size_t size, void* data)
{
    const HeifFile& file = *static_cast<HeifFile*>(data);
    const uint64_t begin = file.source.position();
    if (file.source.read(out, size) != size)
        return 1;
    for (auto at = file.hidden.lower_bound(begin); at != file.hidden.end() && *at < begin + size; ++at)
        static_cast<char*>(out)[*at - begin] = '-';
    return 0;
}

constexpr heif_reader kReader = {
    .reader_api_version = 1,
    .get_position = [](void* data) { return int64_t(sourceOf(data).position()); },
    .read = readBytes,
    .seek = [](int64_t position, void* data) { return sourceOf(data).seek(uint64_t(position)) ? 0 : 1; },
    .wait_for_file_size =
        [](int64_t size, void* data) {
            return uint64_t(size) <= sourceOf(data).size() ? heif_reader_grow_status_size_reached
                                                           : heif_reader_grow_status_size_beyond_eof;
        },
};

PictureFacts factsOf(const heif_image_handle* handle)
{
    PictureFacts facts; // libheif turns the picture itself
    facts.width = libHeif().heif_image_handle_get_width(handle);
    facts.height = libHeif().heif_image_handle_get_height(handle);
    const int channels = libHeif().heif_image_handle_has_alpha_channel(handle) ? 4 : 3;
    facts.bitsPerPixel = channels * std::max(libHeif().heif_image_handle_get_luma_bits_per_pixel(handle), 8);
    constexpr uint64_t bytes_per_pixel = 8; // the planes of the film codec, and what they become
    facts.workingMemory = bytes_per_pixel * facts.width * facts.height;
    return facts;
}

void copyRows(heif_image* image, uint8_t* pixels, const PictureFacts& facts)
{
    int stride = 0;
    const uint8_t* const from = libHeif().heif_image_get_plane_readonly(image, heif_channel_interleaved, &stride);
    for (int32_t y = 0; y < facts.height; ++y)
        exchangeRedAndBlue(pixels + 4 * size_t(facts.width) * y, from + y * ptrdiff_t(stride), size_t(facts.width));
    if (libHeif().heif_image_is_premultiplied_alpha(image))
        makeAlphaStraight(pixels, size_t(facts.width) * facts.height);
}

template<class Object>
using Owner = std::unique_ptr<Object, void (*)(Object*)>;

} // namespace

PictureResult decodeHeif(PictureSource& source, PictureReceiver& receiver)
{
    if (!openLibrary<HeifLibrary>())
        return PictureResult::failed;
    HeifFile file{source, tiesToSeveralPhotos(source)};
    const Owner<heif_context> context(libHeif().heif_context_alloc(), libHeif().heif_context_free);
    heif_image_handle* handle = nullptr;
    if (!source.seek(0) ||
        libHeif().heif_context_read_from_reader(context.get(), &kReader, &file, nullptr).code != heif_error_Ok ||
        libHeif().heif_context_get_primary_image_handle(context.get(), &handle).code != heif_error_Ok)
        return PictureResult::failed;
    const std::unique_ptr<const heif_image_handle, void (*)(const heif_image_handle*)> owner(
        handle, libHeif().heif_image_handle_release);

    PictureFacts facts = factsOf(handle);
    uint8_t* pixels = receiver.begin(facts);
    if (!pixels)
        return PictureResult::failed;
    // Its parts may not claim to be larger than that; but they consist of blocks.
    constexpr int largest_block = 64;
    libHeif().heif_context_set_maximum_image_size_limit(
        context.get(), std::max(facts.width, facts.height) + largest_block);

    const Owner<heif_decoding_options> options(
        libHeif().heif_decoding_options_alloc(), libHeif().heif_decoding_options_free);
    options->convert_hdr_to_8bit = true;
    heif_image* decoded = nullptr;
    if (libHeif()
            .heif_decode_image(handle, &decoded, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, options.get())
            .code != heif_error_Ok)
        return PictureResult::failed;
    const std::unique_ptr<const heif_image, void (*)(const heif_image*)> image(decoded, libHeif().heif_image_release);
    const int width = libHeif().heif_image_get_primary_width(decoded);
    const int height = libHeif().heif_image_get_primary_height(decoded);
    if (width != facts.width || height != facts.height) { // it has been cut on the phone
        facts.width = width;
        facts.height = height;
        pixels = receiver.begin(facts);
        if (!pixels)
            return PictureResult::failed;
    }
    copyRows(decoded, pixels, facts);
    return receiver.goOn(1) ? PictureResult::done : PictureResult::cancelled;
}

} // namespace platform
