#pragma once

#include "windows/content_view.h"
#include "windows/window.h"

#include <memory>

// Any call into the program's own code may close the window or delete its object. Made before such a call, this tells
// afterwards whether the window is still there; false also when it wasn't before.
class LWindowGuard {
public:
    explicit LWindowGuard(const LWindow& window) : m_window(&window)
    {
        if (window.ContentView())
            m_view = window.ContentView()->shared<LContentView>();
    }

    explicit operator bool() const { return m_view && m_view->attachedWindow() == m_window; }

private:
    const LWindow* m_window;
    std::shared_ptr<LContentView> m_view;
};
