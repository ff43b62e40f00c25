/*
 * Keeps pictures for windows and controls, loads and scales them and puts them on a canvas. Whole
 * pictures are drawn through DrawStretched, with or without an alpha of their own, and parts
 * through DrawPart. Icons, lists and button states are built from the same image class.
 */
#include "painting/gui_image.h"

#include "painting/image_buffer_pictures.h"
#include "platform/graphics/canvas.h"
#include "platform/graphics/program_pictures.h"

bool LGuiImage::LoadFile(const std::string& path)
{
    m_picture = platform::Picture::load(path);
    return !IsEmpty();
}

bool LGuiImage::LoadResource(int32_t number)
{
    const platform::Picture picture = platform::programPicture(number);
    // Looked up aside first, so that an unknown number doesn't cost the image its old picture.
    if (picture.isEmpty())
        return false;
    m_picture = picture;
    return true;
}

bool LGuiImage::SetFromImageBuffer(const LImageBuffer& buffer, bool ignore_alpha)
{
    m_picture = LCreatePicture(buffer, ignore_alpha);
    return !IsEmpty();
}

LPixelSize LGuiImage::GetSize() const
{
    const platform::Size size = m_picture.size();
    // Fractions are cut off: 10.7 becomes 10, and Draw uses that size too.
    return {int32_t(size.width), int32_t(size.height)};
}

bool LGuiImage::RenderToBitmap(int32_t width, int32_t height)
{
    if (IsEmpty() || width < 1 || height < 1)
        return false;
    m_picture = m_picture.rendered(width, height);
    return true;
}

void LGuiImage::CopyScaled(const LGuiImage& source, int32_t width, int32_t height)
{
    *this = source;
    // With an empty source or a size below 1 this does nothing, and the copy keeps the source's
    // size.
    RenderToBitmap(width, height);
}

void LGuiImage::Draw(platform::Canvas& canvas, int32_t x, int32_t y) const
{
    const LPixelSize size = GetSize();
    DrawStretched(canvas, x, y, size.width, size.height);
}

void LGuiImage::DrawStretched(platform::Canvas& canvas, int32_t x, int32_t y, int32_t width, int32_t height) const
{
    canvas.draw(m_picture, platform::Rect{double(x), double(y), double(width), double(height)});
}

void LGuiImage::DrawPart(platform::Canvas& canvas, const platform::Rect& target, const platform::Rect& source) const
{
    canvas.draw(m_picture, target, source);
}

void LGuiImage::DrawAlpha(platform::Canvas& canvas, int32_t x, int32_t y, double alpha) const
{
    const LPixelSize size = GetSize();
    DrawStretchedAlpha(canvas, x, y, size.width, size.height, alpha);
}

void LGuiImage::DrawStretchedAlpha(
    platform::Canvas& canvas, int32_t x, int32_t y, int32_t width, int32_t height, double alpha) const
{
    // The alpha must not outlast this picture on the canvas.
    canvas.save();
    canvas.setAlpha(alpha);
    DrawStretched(canvas, x, y, width, height);
    canvas.restore();
}

bool LGuiIcon::LoadForFile(const std::string& path, int32_t size)
{
    *this = {};
    static_cast<LGuiImage&>(*this) = LGuiImage(platform::Picture::loadFitting(path, size));
    return !IsEmpty() || LoadForFileType(path, size);
}

bool LGuiIcon::LoadForFileType(const std::string& path, int32_t size)
{
    *this = {};
    static_cast<LGuiImage&>(*this) = LGuiImage(platform::fileTypePicture(path, size));
    return !IsEmpty();
}

int32_t LGuiImageList::Add(const LGuiImage& image)
{
    m_items.push_back(image);
    // An index holds until Clear, as items are not taken out singly.
    return GetCount() - 1;
}

LGuiImage LGuiImageList::GetImage(int32_t index) const
{
    return index >= 0 && index < GetCount() ? m_items[size_t(index)] : LGuiImage();
}

bool LGuiStateImages::LoadResource(int32_t number)
{
    // Another number is ignored while there is a picture; the normal one must be released first to
    // load it.
    if (!normal.IsEmpty())
        return true;
    if (!normal.LoadResource(number))
        return false;
    BuildStates();
    return true;
}

void LGuiStateImages::BuildStates()
{
    // These are made from the normal picture as it is now, so this must be called again after that
    // one has changed.
    grey = LGuiImage(normal.GetImage().greyed());
    dark = LGuiImage(normal.GetImage().darkened());
}
