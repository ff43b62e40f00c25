/*
 * Shows a percentage in a QProgressBar and keeps the exact number beside it, so that it outlasts a
 * time in which the bar is indeterminate.
 */
#include "platform/ui/progress_bar.h"

#include "platform/ui/view_qt.h"

#include <QProgressBar>
#include <algorithm>
#include <cmath>

namespace platform {

namespace {

constexpr int kSteps = 100; // screen readers ask about each

std::unique_ptr<Peer> makePeer()
{
    auto bar = std::make_unique<QProgressBar>();
    bar->setTextVisible(false);
    bar->setRange(0, kSteps);
    auto peer = std::make_unique<Peer>();
    peer->widget = std::move(bar);
    return peer;
}

} // namespace

ProgressBar::ProgressBar(const Rect& frame) : Control(frame, makePeer())
{
    setValue(0);
}

void ProgressBar::setValue(double percent)
{
    m_value = percent;
    // While indeterminate, the number is only kept. Otherwise 42.4 shows as step 42, and 150 as
    // 100.
    if (!m_indeterminate)
        static_cast<QProgressBar&>(widgetOf(*this))
            .setValue(int(std::lround(std::clamp(percent, 0.0, 100.0) * kSteps / 100)));
}

void ProgressBar::setIndeterminate(bool indeterminate)
{
    m_indeterminate = indeterminate;
    // QProgressBar shows itself as busy when its range is 0 to 0. The real range has to be back
    // before the kept value is set again.
    static_cast<QProgressBar&>(widgetOf(*this)).setRange(0, indeterminate ? 0 : kSteps);
    setValue(m_value);
}

} // namespace platform
