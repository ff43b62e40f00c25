/*
 * Creates the destination of a decoder after checking that its format is valid and that memory
 * suffices for the pixels and the decoder's own needs. Only a lack of memory sets a reason.
 */
#include "image/files/decoders.h"

#include "foundation/containers/allocation.h"

#include <algorithm>

bool CreateDestination(ImageDecodeRequest& request, const LImageFormat& format, uint64_t working_memory)
{
    if (!format.IsValid())
        return false;
    if (LHasMemoryFor(format.GetByteSize() + working_memory) && request.destination.Create(format))
        return true;
    request.reason = "there is not enough memory for a picture of its size";
    return false;
}

bool CreateDestination(ImageDecodeRequest& request, const ImageFileReader& file, const LImageFormat& format)
{
    // The densest runs of these formats have fewer. Whoever claims more only wants memory.
    constexpr uint64_t pixels_per_byte = 1024;
    // Negative sizes count as 0, and 64 bits hold the product. With 100 bytes left, up to 103423
    // pixels pass, as the division rounds down. The test comes before any memory is asked for.
    const uint64_t pixels = uint64_t(std::max(format.width, 0)) * uint64_t(std::max(format.height, 0));
    return pixels / pixels_per_byte <= file.Remaining() && CreateDestination(request, format);
}

template<class Visit>
static bool ForEachAlpha(LImageBuffer& image, const Visit& visit)
{
    for (int32_t y = 0; y < image.GetHeight(); ++y) {
        uint8_t* row = image.GetRow(y);
        for (int32_t x = 0; x < image.GetWidth(); ++x) {
            if (!visit(row[4 * size_t(x) + 3]))
                return false;
        }
    }
    return true;
}

void MakeOpaqueWhenInvisible(LImageBuffer& image)
{
    if (image.GetPixelFormat() != LPixelFormat::BGRA32)
        return;
    // One alpha other than 0 ends the first pass and leaves the picture unchanged.
    if (ForEachAlpha(image, [](const uint8_t& alpha) { return alpha == 0; }))
        ForEachAlpha(image, [](uint8_t& alpha) { return alpha = 255, true; });
}
