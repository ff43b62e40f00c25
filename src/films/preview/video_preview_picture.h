#pragma once

#include "films/preview/thread_image_notify.h"
#include "foundation/rectangle.h"
#include "platform/ui/video_surface.h"
#include "windows/command_ids.h"
#include "windows/paint_control.h"

// Shows the pictures of a film as large as the control permits, on black: drawn by the graphics card, or painted where
// there is none.
class LVideoPreviewPicture : public LPaintControl, private LQueuedNotifyDataHandler {
public:
    ~LVideoPreviewPicture() override { m_pictures->Disable(); }

    void Attach(LWindow* window, int32_t id) override;

    // Where a player puts the pictures, until Disable is called there.
    const std::shared_ptr<LThreadImageNotify>& Pictures() const { return m_pictures; }

    void SetMenuCommand(int32_t command) { m_menu_command = command; } // of the right mouse button

    void Paint(LPaintContext& context) override;
    void OnSize() override;
    void OnRButtonUp(int32_t x, int32_t y) override;
    platform::AccessibleContent DescribeContent() const override { return {.name = "Picture of the film"}; }

private:
    void OnNotifyData(int32_t, const void*, int64_t) override;
    void ShowOnCard();
    LImageSize ViewSize() const { return {Size().width, Size().height}; }

    const std::shared_ptr<LThreadImageNotify> m_pictures = std::make_shared<LThreadImageNotify>(Address());
    LShownPicture m_shown;
    std::shared_ptr<platform::VideoSurface> m_surface; // null while the pictures are painted
    int32_t m_menu_command = kNoCommand;
};

// Where a picture of this size stands in the middle of a view.
LRectangle LCentreInView(LImageSize picture, LImageSize view);
