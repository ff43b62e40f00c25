#pragma once

#include "platform/base/loop.h"

#include <memory>

class LCocoaViewBase;
class LMouseHandler;

// While a handler holds the mouse, the program's mouse events go to its view, wherever the pointer is. There is one
// capture for the whole program; it ends when a window stops being the key window.
class LCocoaMouseCaptureImpl {
public:
    static LCocoaMouseCaptureImpl& sharedMouseCapture();

    LMouseHandler* setCapture(LMouseHandler* handler, LCocoaViewBase& view); // the one that held it before
    LMouseHandler* getCapture() const { return m_view.expired() ? nullptr : m_handler; }
    void releaseCapture();

private:
    LMouseHandler* m_handler = nullptr;
    std::weak_ptr<LCocoaViewBase> m_view;
    platform::Token m_monitor;
};
