/*
 * Creates progress bars and controls them by id; the setters do nothing when the id has no
 * progress bar.
 */
#include "platform/ui/progress_bar.h"

#include "controls/waiting_frame.h"
#include "windows/window_controls.h"

void LWindowControls::CreateProgressBar(int32_t id)
{
    AddItem(id, std::make_shared<platform::ProgressBar>(LWaitingFrame()));
}

void LWindowControls::CreateProgressBarAt(int32_t id, double x, double y, double width)
{
    // The height is fixed, so callers choose only the place and the width.
    AddItem(id, std::make_shared<platform::ProgressBar>(platform::Rect{x, y, width, 16}));
}

void LWindowControls::ProgressSetPos(int32_t id, double fraction)
{
    // Callers count from 0 to 1, the bar in hundredths: 0.25 becomes 25.
    if (auto* const bar = FindItem<platform::ProgressBar>(id))
        bar->setValue(fraction * 100);
}

void LWindowControls::ProgressSetIndeterminate(int32_t id)
{
    if (auto* const bar = FindItem<platform::ProgressBar>(id))
        bar->setIndeterminate(true);
}

void LWindowControls::ProgressClearIndeterminate(int32_t id)
{
    if (auto* const bar = FindItem<platform::ProgressBar>(id))
        bar->setIndeterminate(false);
}
