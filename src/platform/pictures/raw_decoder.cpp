/*
 * Develops the raw files of cameras with LibRaw into opaque BGRA pixels. The whole file is read
 * into memory and searched for what LibRaw cannot bear before LibRaw gets it. RawDecoder then
 * opens it twice: measure() learns the size and the memory needed, the receiver provides the
 * pixels, and develop() opens it again for the picture itself, which copyTo() brings into the
 * receiver's memory. openLibrary has to succeed before libRaw() is used.
 */
#include "platform/base/memory.h"
#include "platform/pictures/decode.h"
#include "platform/pictures/raw_library.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

using namespace std::literals;

namespace platform {

namespace {

// LibRaw goes through stages that are bits of a number, one after the other.
int reportProgress(void* receiver, LibRaw_progress stage, int step, int step_count)
{
    constexpr double stages = std::countr_zero(unsigned(LIBRAW_PROGRESS_FLIP)) + 1;
    const double within_stage = step_count > 0 ? std::clamp(double(step) / step_count, 0.0, 1.0) : 0;
    // The stage with bit number 3, at step 5 of 10, counts as 3.5 stages done. Stages with higher
    // bits than LIBRAW_PROGRESS_FLIP would give more than 1, hence the min. Returning 1 makes
    // LibRaw stop with LIBRAW_CANCELLED_BY_CALLBACK.
    const double done = (std::countr_zero(unsigned(stage)) + within_stage) / stages;
    return static_cast<PictureReceiver*>(receiver)->goOn(std::min(done, 1.0)) ? 0 : 1;
}

// LibRaw writes far beyond its own memory when a file names the colours of 36 pixels without having said that they
// repeat after 6 x 6. Only damaged files do.
bool breaksLibRaw(std::string_view file)
{
    struct ByteOrder {
        std::string_view colors, kodakColors, thirtySix, repetition;
    };
    // The strings hold zero bytes, at which they would end without the sv.
    constexpr ByteOrder orders[] = {
        {"\x8E\x82"sv, "\x09\xFD"sv, "\x24\0\0\0"sv, "\x8D\x82\x03\0\x02\0\0\0\x06\0\x06\0"sv},
        {"\x82\x8E"sv, "\xFD\x09"sv, "\0\0\0\x24"sv, "\x82\x8D\0\x03\0\0\0\x02\0\x06\0\x06"sv},
    };
    for (const ByteOrder& order : orders) {
        for (const std::string_view tag : {order.colors, order.kodakColors}) {
            for (size_t at = file.find(tag); at != file.npos; at = file.find(tag, at + 1)) {
                // The number has to end 8 bytes after the start of the tag. Only order.colors is
                // excused by a repetition right before it; for kodakColors the number alone is
                // enough.
                if (file.substr(at).substr(0, 8).ends_with(order.thirtySix) &&
                    (tag == order.kodakColors || !file.substr(0, at).ends_with(order.repetition)))
                    return true;
            }
        }
    }
    return false;
}

class RawDecoder {
public:
    RawDecoder(std::vector<uint8_t> file, PictureReceiver& receiver) : m_file(std::move(file)), m_receiver(receiver) {}

    PictureResult decode();

private:
    int open() { return libRaw().libraw_open_buffer(m_raw.get(), m_file.data(), m_file.size()); }
    PictureFacts measure();
    PictureResult develop();
    bool copyTo(uint8_t* pixels, const PictureFacts& facts) const;

    // libraw_open_buffer reads from this memory without copying it. It is declared before m_raw
    // and so is freed only after libraw_close.
    std::vector<uint8_t> m_file;
    PictureReceiver& m_receiver;
    const std::unique_ptr<libraw_data_t, void (*)(libraw_data_t*)> m_raw{
        libRaw().libraw_init(LIBRAW_OPIONS_NO_MEMERR_CALLBACK | LIBRAW_OPIONS_NO_DATAERR_CALLBACK), // which would print
        libRaw().libraw_close};
};

// LibRaw turns the picture itself. The size that it will then have can be asked for only in place of the picture.
PictureFacts RawDecoder::measure()
{
    PictureFacts facts;
    if (!m_raw || open() != LIBRAW_SUCCESS || libRaw().libraw_adjust_sizes_info_only(m_raw.get()) != LIBRAW_SUCCESS)
        return facts;
    const libraw_image_sizes_t& sizes = m_raw->sizes;
    const uint64_t raw_pixels = uint64_t(sizes.raw_width) * sizes.raw_height;
    constexpr uint64_t pixels_per_byte = 16; // are more than any camera packs
    // 6000 x 4000 raw pixels need a file of at least 24,000,000 / 16 = 1,500,000 bytes. A damaged
    // size is stopped here, before the receiver hears of it.
    if (raw_pixels / pixels_per_byte > m_file.size())
        return facts;
    facts.width = sizes.iwidth;
    facts.height = sizes.iheight;
    facts.bitsPerPixel = 24;
    constexpr uint64_t developed_pixel = 4 * sizeof(uint16_t) + 3;
    // Four 16-bit values and three bytes make 11 bytes for each developed pixel, and each raw one
    // takes 2 more. For 6000 x 4000 of both that is 264 + 48 = 312 million bytes.
    facts.workingMemory = developed_pixel * facts.width * facts.height + sizeof(uint16_t) * raw_pixels;
    // sizes refers to memory inside m_raw, so it must not be read after this.
    libRaw().libraw_recycle(m_raw.get());
    return facts;
}

PictureResult RawDecoder::develop()
{
    m_raw->params.use_camera_wb = 1;
    // This is set only after measure(), so progress begins once the receiver has provided its
    // pixels.
    libRaw().libraw_set_progress_handler(m_raw.get(), reportProgress, &m_receiver);
    int error = open();
    if (error == LIBRAW_SUCCESS)
        error = libRaw().libraw_unpack(m_raw.get());
    if (error == LIBRAW_SUCCESS)
        error = libRaw().libraw_dcraw_process(m_raw.get());
    return error == LIBRAW_SUCCESS                 ? PictureResult::done
           : error == LIBRAW_CANCELLED_BY_CALLBACK ? PictureResult::cancelled
                                                   : PictureResult::failed;
}

bool RawDecoder::copyTo(uint8_t* pixels, const PictureFacts& facts) const
{
    const std::unique_ptr<libraw_processed_image_t, void (*)(libraw_processed_image_t*)> image(
        libRaw().libraw_dcraw_make_mem_image(m_raw.get(), nullptr), libRaw().libraw_dcraw_clear_mem);
    // The receiver was asked for memory for the size in facts, so a picture that comes out
    // otherwise is refused.
    if (!image || image->width != facts.width || image->height != facts.height || image->bits != 8 ||
        (image->colors != 1 && image->colors != 3))
        return false;
    const int colors = image->colors;
    const uint8_t* from = image->data;
    for (uint8_t* const end = pixels + 4 * size_t(facts.width) * facts.height; pixels < end; pixels += 4) {
        // With 3 colours these read from[2], from[1] and from[0], which turns RGB into BGR. With 1
        // they all read from[0], which gives grey.
        pixels[0] = from[colors - 1];
        pixels[1] = from[colors / 2];
        pixels[2] = from[0];
        pixels[3] = 255;
        from += colors;
    }
    return true;
}

PictureResult RawDecoder::decode()
{
    const PictureFacts facts = measure();
    if (facts.width == 0)
        return PictureResult::failed;
    uint8_t* const pixels = m_receiver.begin(facts);
    if (!pixels)
        return PictureResult::failed;
    const PictureResult result = develop();
    return result != PictureResult::done || copyTo(pixels, facts) ? result : PictureResult::failed;
}

} // namespace

PictureResult decodeCameraRaw(PictureSource& source, PictureReceiver& receiver)
{
    if (!openLibrary<RawLibrary>() || source.size() > availableMemory() / 2)
        return PictureResult::failed;
    std::vector<uint8_t> file(source.size());
    if (source.read(file.data(), file.size()) < file.size() ||
        breaksLibRaw({reinterpret_cast<const char*>(file.data()), file.size()}))
        return PictureResult::failed;
    const auto decoder = std::make_unique<RawDecoder>(std::move(file), receiver); // too large for a thread's stack
    return decoder->decode();
}

} // namespace platform
