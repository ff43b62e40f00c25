#include "platform/ui/progress_bar.h"

#include "controls/waiting_frame.h"
#include "controls/window_controls.h"

using LCocoaProgressBarImpl = platform::ProgressBar;

void LWindowControls::CreateProgressBar(int32_t id)
{
    AddItem(id, std::make_shared<LCocoaProgressBarImpl>(LWaitingFrame()));
}

void LWindowControls::CreateProgressBarAt(int32_t id, double x, double y, double width)
{
    AddItem(id, std::make_shared<LCocoaProgressBarImpl>(platform::Rect{x, y, width, 16}));
}

void LWindowControls::ProgressSetPos(int32_t id, double fraction)
{
    if (auto* const bar = FindItem<LCocoaProgressBarImpl>(id))
        bar->setValue(fraction * 100);
}

void LWindowControls::ProgressSetIndeterminate(int32_t id)
{
    if (auto* const bar = FindItem<LCocoaProgressBarImpl>(id))
        bar->setIndeterminate(true);
}

void LWindowControls::ProgressClearIndeterminate(int32_t id)
{
    if (auto* const bar = FindItem<LCocoaProgressBarImpl>(id))
        bar->setIndeterminate(false);
}
