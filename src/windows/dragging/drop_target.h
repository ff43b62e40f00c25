#pragma once

#include "platform/ui/drag.h"

class LCocoaViewBase;

// Takes what is dragged over a view. Attach it with LCocoaViewBase::setDropTarget, which doesn't own it.
class LDropTarget {
public:
    // Takes files from everywhere; else only what was dragged out of this program is offered.
    virtual bool AcceptsFiles() const = 0;

    virtual bool DragEntered(const platform::Drag& drag, LCocoaViewBase& view) = 0; // true accepts it
    virtual void DragUpdated(const platform::Drag& drag, LCocoaViewBase& view) = 0;
    virtual void DragExited() = 0;
    virtual bool PerformDrop(const platform::Drag& drag, LCocoaViewBase& view) = 0;

protected:
    ~LDropTarget() = default;
};

// Takes files dropped anywhere on a window's content view, which doesn't own it.
class LDragDropHandler {
public:
    // Called once the drop is over: the program that the files come from doesn't wait for what is done with them.
    virtual void OnDrop(const std::vector<std::string>& paths) = 0;

protected:
    ~LDragDropHandler() = default;
};
