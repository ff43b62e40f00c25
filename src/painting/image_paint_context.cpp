/*
 * Gives painting code a canvas over image memory in three ways: on a BGRA32 copy that is converted
 * back, straight in the picture's own memory, or on fresh transparent pixels that become a new
 * image. The canvas works on the buffer's memory and the context refers to the canvas, so the
 * buffer has to outlive both. A copy reaches its picture on commit and in the destructor, a new
 * image only in the destructor.
 */
#include "painting/image_paint_context.h"

#include "painting/image_buffer_pictures.h"

namespace {

// Transparent; without pixels when there is no memory for them.
platform::Pixels NewPixels(LImageBuffer& buffer, LPixelSize size)
{
    if (!buffer.Create(LImageFormat(LPixelFormat::BGRA32, size.width, size.height)))
        return {};
    buffer.FillColor(0);
    platform::Pixels pixels = LBufferPixels(buffer);
    pixels.alpha = platform::PixelAlpha::Premultiplied;
    return pixels;
}

// Without pixels, when the picture is none that can be painted on as it is.
platform::Pixels PaintablePixels(LImageBuffer& buffer)
{
    return buffer.IsValid() && buffer.GetPixelFormat() == LPixelFormat::BGRA32 ? LBufferPixels(buffer)
                                                                               : platform::Pixels();
}

platform::Rect Bounds(const LImageBuffer& buffer)
{
    return {0, 0, double(buffer.GetWidth()), double(buffer.GetHeight())};
}

} // namespace

LImagePaintContext::LImagePaintContext(LImageBuffer& target) : m_target(target)
{
    Begin();
}

LImagePaintContext::~LImagePaintContext()
{
    CommitToImage();
}

void LImagePaintContext::Begin()
{
    LImageBuffer work;
    if (m_target.IsValid()) {
        LImageFormat format = m_target.GetFormat();
        format.SetFormatAndSize(LPixelFormat::BGRA32, format.width, format.height);
        if (work.Create(format) && !work.ConvertFrom(m_target))
            work.Clear();
    }
    PaintOn(work);
}

void LImagePaintContext::Release()
{
    // With an empty m_work the commit in the destructor has nothing to convert, so the picture
    // stays as it was.
    LImageBuffer none;
    PaintOn(none);
}

void LImagePaintContext::PaintOn(LImageBuffer& work)
{
    // Context, canvas and memory depend on each other in this order, so the first two go before
    // the swap. The old pixels then end with the caller's local buffer.
    m_context.reset();
    m_canvas.reset();
    m_work.Swap(work);
    m_target_format = m_target.GetFormat();
    m_size = {m_target.GetWidth(), m_target.GetHeight()};
    m_canvas = std::make_unique<platform::Canvas>(PaintablePixels(m_work));
    m_context = std::make_unique<LPaintContext>(*m_canvas, Bounds(m_target));
}

void LImagePaintContext::CommitToImage()
{
    if (m_work.IsValid() && m_target.IsValid())
        m_target.ConvertFrom(m_work);
}

void LImagePaintContext::ReloadFromImage()
{
    // PaintOn noted the format. While it is the same, only the pixels are refreshed and the
    // context stays with its settings; otherwise, or after Release, Begin replaces it and earlier
    // references from Context() end.
    if (m_target.GetFormat() == m_target_format && m_work.IsValid())
        m_work.ConvertFrom(m_target);
    else
        Begin();
}

LImageDirectPaintContext::LImageDirectPaintContext(LImageBuffer& target)
    : m_canvas(PaintablePixels(target)), m_context(m_canvas, Bounds(target))
{
    m_size = {target.GetWidth(), target.GetHeight()};
    m_canvas.setSquareCaps(true);
}

LGuiImagePaintTarget::LGuiImagePaintTarget(LGuiImage& image, LPixelSize size)
    : m_image(image)
    , m_pixels(NewPixels(m_buffer, size))
    , m_canvas(m_pixels)
    , m_context(m_canvas, {0, 0, double(size.width), double(size.height)})
{
    m_size = size;
    m_canvas.setAntialiasing(false);
}

LGuiImagePaintTarget::~LGuiImagePaintTarget()
{
    // Members are destroyed after this body, so m_buffer still holds the pixels here.
    m_image = LGuiImage(platform::Picture::fromPixels(m_pixels));
}

void LDrawImageBuffer(LPaintContext& context, const LImageBuffer& buffer, int32_t x, int32_t y, double alpha)
{
    LGuiImage(LCreatePicture(buffer)).DrawAlpha(context.Canvas(), x, y, alpha);
}
