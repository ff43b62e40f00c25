/*
 * Starts drags from a weakly held view, one at a time, and tells whether the current drag came
 * from it.
 */
#include "windows/dragging/drag_source.h"

#include "windows/view_base.h"

void LDragSource::Attach(LViewBase* view)
{
    m_view.reset();
    if (view)
        m_view = view->shared<platform::View>();
}

bool LDragSource::Drag(const platform::DragOffer& offer)
{
    const auto view = m_view.lock();
    return view && !platform::dragSource() && platform::drag(*view, offer);
}

bool LDragSource::IsDragging() const
{
    const auto source = platform::dragSource();
    // Without the first test, no drag and a view that has gone would compare as equal nulls.
    return source && source == m_view.lock();
}
