/*
 * Paints the preview's picture on black, scaled to the view and centred in it. Attach empties
 * m_shown and enables the supplier of pictures; OnSize tells that supplier the new room and asks
 * for a repaint. Paint then fetches into m_shown, scales again if need be, and draws.
 */
#include "video/preview/video_preview_picture.h"

#include "painting/paint_context.h"
#include "windows/window.h"

// A picture wider than the view sticks out evenly on both sides: 300 in 200 gives -50 to 250.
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
}

void LVideoPreviewPicture::OnSize()
{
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
    // Until there is a valid picture, the view stays black.
    if (!m_shown.image || !m_shown.image->IsValid())
        return;
    const LImageSize size = LSizeOnScreen(m_shown.image->GetFormat(), ViewSize());
    const LPixelSize ready = LGuiImage(m_shown.scaled).GetSize();
    if (ready.width != size.width || ready.height != size.height)
        m_shown.ScaleFor(ViewSize()); // the view has another size now
    const LRectangle place = LCentreInView(size, ViewSize());
    LGuiImage(m_shown.scaled).Draw(context.Canvas(), place.left, place.top);
}
