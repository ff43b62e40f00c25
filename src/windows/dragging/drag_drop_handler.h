#pragma once

#include "platform/graphics/geometry.h"

#include <memory>
#include <string>
#include <vector>

class LViewBase;
class LWindow;

// Takes the files that are dropped anywhere on a window, from the file manager or another program.
class LDragDropHandler {
public:
    LDragDropHandler() = default;
    virtual ~LDragDropHandler() { Detach(); }
    LDragDropHandler(const LDragDropHandler&) = delete;
    LDragDropHandler& operator=(const LDragDropHandler&) = delete;

    void Attach(LWindow* window);
    void Detach();

    // While they are dragged over the window, in points of its content.
    virtual void OnDragOver(platform::Point /* place */) {}
    virtual void OnDragLeave() {} // or let go

    // All files and folders of one drop, and behind them the addresses of those that have no path on this computer; and
    // where in the window: points of its content. The other program has been told already, so this may take its time.
    virtual void OnDrop(const std::vector<std::string>& paths, platform::Point place) = 0;

private:
    std::weak_ptr<LViewBase> m_view;
};
