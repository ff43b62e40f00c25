/*
 * Hands pictures from a thread to a view through a single slot, already scaled to the view's size.
 * PostImage fills the slot and notifies the view, and TakePicture empties it. A newer picture
 * replaces one that wasn't taken, without another notification.
 */
#include "films/preview/thread_image_notify.h"

#include "painting/image_buffer_pictures.h"

#include <utility>

LImageSize LSizeOnScreen(const LImageFormat& picture, LImageSize view)
{
    const LRational shape = picture.GetDisplayAspect();
    // A 16:9 picture in a view of 640 by 361 fits as 640 by 360. One line is left over, so the
    // whole view is used.
    const LImageSize size = LImageFitInside({int32_t(shape.num), int32_t(shape.den)}, view);
    // A pixel that was rounded away would leave a black line.
    return view.width - size.width <= 1 && view.height - size.height <= 1 ? view : size;
}

void LShownPicture::ScaleFor(LImageSize view)
{
    // Cleared first, so that an early return leaves no older picture here.
    scaled = {};
    if (!image || !image->IsValid())
        return;
    const LImageSize size = LSizeOnScreen(image->GetFormat(), view);
    if (size.width == 0)
        return; // the view takes them as they are
    if (size == LImageSize{image->GetWidth(), image->GetHeight()}) {
        scaled = LCreatePicture(*image, true);
        return;
    }
    LImageBuffer small;
    image->ScaleTo(small, size.width, size.height, false, LScaleMethod::Smooth);
    // Which colours a small picture has is not told by its size.
    small.SetColors(image->GetFormat().HasHDColors() ? LColorStandard::BT709 : LColorStandard::BT601);
    scaled = LCreatePicture(small, true);
}

void LThreadImageNotify::SetEnabled(bool is_enabled)
{
    std::lock_guard guard(m_lock);
    m_is_enabled = is_enabled;
    // Emptied in both directions, so that a picture from before the switch isn't taken after it.
    m_has_picture = false;
    m_picture = {};
}

void LThreadImageNotify::SetViewSize(LImageSize size)
{
    std::lock_guard guard(m_lock);
    m_view_size = size;
}

bool LThreadImageNotify::TakePicture(LShownPicture& picture)
{
    std::lock_guard guard(m_lock);
    if (m_has_picture)
        picture = std::exchange(m_picture, {});
    return std::exchange(m_has_picture, false);
}

void LThreadImageNotify::PostImage(LImageBuffer& image)
{
    std::unique_lock guard(m_lock);
    if (!m_is_enabled)
        return;
    const LImageSize size = m_view_size;
    // Scaling goes on without the lock, or the view would have to wait for it.
    guard.unlock();

    LShownPicture picture{std::make_shared<LImageBuffer>(), {}};
    picture.image->MoveFrom(image);
    picture.ScaleFor(size);

    guard.lock();
    // The view may have been disabled during the scaling.
    if (!m_is_enabled)
        return;
    m_picture = std::move(picture);
    if (!std::exchange(m_has_picture, true)) // else the view knows already
        LPostQueuedNotifyCode(m_view, 0);
}
