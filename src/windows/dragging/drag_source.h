#pragma once

#include "platform/ui/drag.h"

#include <memory>

class LViewBase;

// Gives away files or other data that the person drags out of a view.
class LDragSource {
public:
    void Attach(LViewBase* view);

    // To be called while a button is held in the view. Returns when it is up again: true when somebody took the data.
    // The window may have gone by then, and this object with it.
    bool Drag(const platform::DragOffer& offer);

    bool IsDragging() const;

private:
    std::weak_ptr<platform::View> m_view;
};
