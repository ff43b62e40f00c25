/*
 * Copies images between an LImageBuffer and pictures for the screen, with the buffer's memory
 * described as platform::Pixels in between. On the way out, other pixel formats go through a
 * BGRA32 copy first. On the way back, the buffer is made anew only when its format or size doesn't
 * fit.
 */
#include "painting/image_buffer_pictures.h"

#include "platform/graphics/program_pictures.h"

platform::Pixels LBufferPixels(LImageBuffer& buffer)
{
    return {reinterpret_cast<std::byte*>(buffer.GetData()), buffer.GetWidth(), buffer.GetHeight(), buffer.GetStride(),
        platform::PixelAlpha::Straight};
}

platform::Picture LCreatePicture(const LImageBuffer& buffer, bool ignore_alpha)
{
    if (!buffer.IsValid())
        return {};
    if (buffer.GetPixelFormat() != LPixelFormat::BGRA32) {
        LImageBuffer converted(LImageFormat(LPixelFormat::BGRA32, buffer.GetWidth(), buffer.GetHeight()));
        // Calls itself once at most, since the converted buffer is BGRA32; a failed conversion
        // gives an empty picture.
        return converted.ConvertFrom(buffer) ? LCreatePicture(converted, ignore_alpha) : platform::Picture();
    }
    // Only read from here on.
    platform::Pixels pixels = LBufferPixels(const_cast<LImageBuffer&>(buffer));
    if (ignore_alpha)
        pixels.alpha = platform::PixelAlpha::Ignored;
    return platform::Picture::fromPixels(pixels);
}

LTaskResult LImageBufferFromPicture(LTaskProgress& progress, LImageBuffer& buffer, const platform::Picture& picture)
{
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    const platform::Size size = picture.size();
    const LImageFormat format(LPixelFormat::BGRA32, int32_t(size.width), int32_t(size.height));
    const bool can_hold =
        buffer.IsValid() && buffer.GetPixelFormat() == format.pixelFormat && buffer.GetFormat().IsSameSize(format);
    // A buffer that fits keeps its memory and is overwritten in place; Create runs only for the
    // others.
    if (!can_hold && !buffer.Create(format))
        return LTaskResult::Failed;
    picture.copyTo(LBufferPixels(buffer));
    return LTaskResult::Done;
}

bool LoadResourceImage(LImageBuffer& buffer, int number)
{
    LNullTaskProgress progress;
    return LImageBufferFromPicture(progress, buffer, platform::programPicture(number)) == LTaskResult::Done;
}
