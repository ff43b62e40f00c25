/*
 * Brings the pictures that a player leaves in the shared notify object to the screen. Each
 * notification takes one of two paths: with a surface the picture is taken and handed over at
 * once, without one the control is invalidated and Paint takes it. Both paths keep the picture in
 * m_shown, so a resize can show it again. Once the surface has refused a picture, painting takes
 * over until the next Attach.
 */
#include "films/preview/video_preview_picture.h"

#include "painting/paint_context.h"
#include "windows/paint_control_view.h"
#include "windows/window.h"

// A picture of 640 x 360 in a view of 800 x 600 gets left 80, top 120, right 720 and bottom 480.
LRectangle LCentreInView(LImageSize picture, LImageSize view)
{
    return {(view.width - picture.width) / 2, (view.height - picture.height) / 2, (view.width + picture.width) / 2,
        (view.height + picture.height) / 2};
}

void LVideoPreviewPicture::Attach(LWindow* window, int32_t id)
{
    m_shown = {};
    m_pictures->Enable();
    LPaintControl::Attach(window, id);
    if (!View() || !platform::VideoSurface::isFast())
        return;
    m_surface = std::make_shared<platform::VideoSurface>(View()->bounds());
    View()->addSubview(m_surface);
    m_pictures->SetViewSize({0, 0}); // it scales them itself
}

void LVideoPreviewPicture::OnNotifyData(int32_t, const void*, int64_t)
{
    if (!m_surface)
        return Invalidate();
    if (m_pictures->TakePicture(m_shown))
        ShowOnCard();
}

void LVideoPreviewPicture::ShowOnCard()
{
    if (!m_shown.image || !m_shown.image->IsValid())
        return;
    LImageBuffer converted;
    const LImageBuffer* picture = m_shown.image.get();
    if (!LIsYUV420PixelFormat(picture->GetPixelFormat())) {
        // The surface is given three planes, so other formats are converted first. The copy is
        // declared outside this block because the planes point into it until show returns.
        converted.Create(LImageFormat(LPixelFormat::YUV420, picture->GetWidth(), picture->GetHeight()));
        converted.ConvertFrom(*picture);
        picture = &converted;
    }
    const LRectangle place = LCentreInView(LSizeOnScreen(m_shown.image->GetFormat(), ViewSize()), ViewSize());
    const platform::VideoPlanes planes = {.data = {picture->GetData(0), picture->GetData(1), picture->GetData(2)},
        .bytesPerRow = {picture->GetStride(0), picture->GetStride(1), picture->GetStride(2)},
        .width = picture->GetWidth(),
        .height = picture->GetHeight(),
        .isFullRange = picture->GetPixelFormat() == LPixelFormat::YUV420Full,
        .hasHDColors = picture->GetFormat().HasHDColors()};
    if (m_surface->show(planes, {double(place.left), double(place.top), double(place.Width()), double(place.Height())}))
        return;
    // The surface goes before OnSize is called: that method chooses its path by m_surface, and
    // would otherwise come back here.
    m_surface->removeFromSuperview();
    m_surface.reset();
    OnSize(); // from now on they are painted
}

void LVideoPreviewPicture::OnSize()
{
    if (m_surface) {
        m_surface->setFrame(View()->bounds());
        ShowOnCard();
        return;
    }
    m_pictures->SetViewSize(ViewSize());
    Invalidate();
}

void LVideoPreviewPicture::OnRButtonUp(int32_t, int32_t)
{
    if (m_menu_command != kNoCommand && Window())
        Window()->SendCommand(m_menu_command);
}

void LVideoPreviewPicture::Paint(LPaintContext& context)
{
    m_pictures->TakePicture(m_shown);
    context.Clear({platform::Color{0, 0, 0}});
    if (!m_shown.image || !m_shown.image->IsValid())
        return;
    const LImageSize size = LSizeOnScreen(m_shown.image->GetFormat(), ViewSize());
    // The scaled copy is made for one view size; after a resize it no longer matches and is made
    // anew before it is drawn.
    const LPixelSize ready = LGuiImage(m_shown.scaled).GetSize();
    if (ready.width != size.width || ready.height != size.height)
        m_shown.ScaleFor(ViewSize()); // the view has another size now
    const LRectangle place = LCentreInView(size, ViewSize());
    LGuiImage(m_shown.scaled).Draw(context.Canvas(), place.left, place.top);
}
