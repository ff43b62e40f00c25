#pragma once

#include "foundation/threads/notifications.h"
#include "image/buffers/image_buffer.h"
#include "platform/graphics/picture.h"

#include <memory>
#include <mutex>

// A picture of a film as a view shows it.
struct LShownPicture {
    std::shared_ptr<LImageBuffer> image; // as it came; null when there is none
    platform::Picture scaled;            // for a view of the size that was known then

    void ScaleFor(LImageSize view);
};

// The largest size inside the view in which the picture has its shape on the screen.
LImageSize LSizeOnScreen(const LImageFormat& picture, LImageSize view);

// Where the pictures of a film go from the player's thread to a view. Only the newest one counts: a view that is slow
// misses some, and nobody waits. The thread and the view own it together.
class LThreadImageNotify {
public:
    explicit LThreadImageNotify(LNotifyAddress view) : m_view(std::move(view)) {}

    // On the main thread.
    void Enable() { SetEnabled(true); }
    void Disable() { SetEnabled(false); } // what has come meanwhile is not shown any more
    void SetViewSize(LImageSize size);
    bool TakePicture(LShownPicture& picture); // false when there is no new one

    // On any thread. Takes the image over; the view becomes black when it is empty.
    void PostImage(LImageBuffer& image);

private:
    void SetEnabled(bool is_enabled);

    const LNotifyAddress m_view;
    std::mutex m_lock; // for what follows
    bool m_is_enabled = false;
    LImageSize m_view_size = {0, 0};
    bool m_has_picture = false;
    LShownPicture m_picture;
};
