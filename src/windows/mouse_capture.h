#pragma once

#include "platform/base/loop.h"

#include <memory>

class LViewBase;
class LMouseHandler;

// While a handler holds the mouse, the program's mouse events go to its view, wherever the pointer is. There is one
// capture for the whole program; it ends when a window stops being the key window, and with Escape.
class LMouseCapture {
public:
    static LMouseCapture& sharedMouseCapture();

    LMouseHandler* setCapture(LMouseHandler* handler, LViewBase& view); // the one that held it before
    LMouseHandler* getCapture() const { return m_view.expired() ? nullptr : m_handler; }
    void releaseCapture();
    void takeCaptureAway(); // the same, and its handler hears of it

private:
    LMouseHandler* m_handler = nullptr;
    std::weak_ptr<LViewBase> m_view;
    platform::Token m_monitor;
};
