#include "platform/base/memory.h"
#include "platform/pictures/decode.h"

#include <algorithm>
#include <bit>
#include <memory>
#include <utility>
#include <vector>

#include <libraw/libraw.h>

namespace platform {

namespace {

// LibRaw goes through stages that are bits of a number, one after the other.
int reportProgress(void* receiver, LibRaw_progress stage, int step, int step_count)
{
    constexpr double stages = std::countr_zero(unsigned(LIBRAW_PROGRESS_FLIP)) + 1;
    const double within_stage = step_count > 0 ? std::clamp(double(step) / step_count, 0.0, 1.0) : 0;
    const double done = (std::countr_zero(unsigned(stage)) + within_stage) / stages;
    return static_cast<PictureReceiver*>(receiver)->goOn(std::min(done, 1.0)) ? 0 : 1;
}

// Rows of one or three bytes a pixel become such of four, from the end on, because they lie in the same memory.
void widen(uint8_t* row, int32_t width, int colors)
{
    for (int32_t x = width - 1; x >= 0; --x) {
        const uint8_t* from = row + ptrdiff_t(x) * colors;
        const uint8_t blue = from[0];
        const uint8_t green = from[colors / 2];
        const uint8_t red = from[colors - 1];
        uint8_t* const to = row + 4 * ptrdiff_t(x);
        to[0] = blue;
        to[1] = green;
        to[2] = red;
        to[3] = 255;
    }
}

class RawDecoder {
public:
    RawDecoder(std::vector<uint8_t> file, PictureReceiver& receiver) : m_file(std::move(file)), m_receiver(receiver) {}

    PictureResult decode();

private:
    int open() { return m_raw.open_buffer(m_file.data(), m_file.size()); }
    PictureFacts measure();
    PictureResult develop();
    bool copyTo(uint8_t* pixels, const PictureFacts& facts);

    std::vector<uint8_t> m_file;
    PictureReceiver& m_receiver;
    LibRaw m_raw;
};

// LibRaw turns the picture itself. The size that it will then have can be asked for only in place of the picture.
PictureFacts RawDecoder::measure()
{
    PictureFacts facts;
    if (open() != LIBRAW_SUCCESS || m_raw.adjust_sizes_info_only() != LIBRAW_SUCCESS)
        return facts;
    const libraw_image_sizes_t& sizes = m_raw.imgdata.sizes;
    facts.width = sizes.iwidth;
    facts.height = sizes.iheight;
    facts.bitsPerPixel = 24;
    constexpr uint64_t developed_pixel = 4 * sizeof(uint16_t);
    facts.workingMemory =
        developed_pixel * facts.width * facts.height + sizeof(uint16_t) * uint64_t(sizes.raw_width) * sizes.raw_height;
    m_raw.recycle();
    return facts;
}

PictureResult RawDecoder::develop()
{
    m_raw.imgdata.params.use_camera_wb = 1;
    m_raw.set_progress_handler(reportProgress, &m_receiver);
    int error = open();
    if (error == LIBRAW_SUCCESS)
        error = m_raw.unpack();
    if (error == LIBRAW_SUCCESS)
        error = m_raw.dcraw_process();
    return error == LIBRAW_SUCCESS                 ? PictureResult::done
           : error == LIBRAW_CANCELLED_BY_CALLBACK ? PictureResult::cancelled
                                                   : PictureResult::failed;
}

bool RawDecoder::copyTo(uint8_t* pixels, const PictureFacts& facts)
{
    int width, height, colors, bits;
    m_raw.get_mem_image_format(&width, &height, &colors, &bits);
    if (width != facts.width || height != facts.height || bits != 8 || (colors != 1 && colors != 3))
        return false;
    constexpr int blue_first = 1;
    if (m_raw.copy_mem_image(pixels, 4 * width, blue_first) != LIBRAW_SUCCESS)
        return false;
    for (int32_t y = 0; y < height; ++y)
        widen(pixels + 4 * size_t(width) * y, width, colors);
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
    if (source.size() > availableMemory() / 2)
        return PictureResult::failed;
    std::vector<uint8_t> file(source.size());
    if (source.read(file.data(), file.size()) < file.size())
        return PictureResult::failed;
    const auto decoder = std::make_unique<RawDecoder>(std::move(file), receiver); // too large for a thread's stack
    return decoder->decode();
}

} // namespace platform
