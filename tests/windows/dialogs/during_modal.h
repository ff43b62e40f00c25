#pragma once

#include "platform/ui/application.h"
#include "platform/ui/button.h"
#include "support/desktop.h"

#include <functional>
#include <string>

// Does something to the next window that becomes modal, such as a message box that the test is about to open.
inline void WhenModal(std::function<void(platform::Window&)> act)
{
    static platform::Token timer;
    platform::Window* const before = platform::Application::shared().modalWindow();
    timer = platform::timer(1, [act, before] {
        platform::Window* const modal = platform::Application::shared().modalWindow();
        if (!modal || modal == before)
            WhenModal(act);
        else
            act(*modal);
    });
}

// The button with this title in the view, or null.
inline platform::Button* FindButton(const platform::View* view, const std::string& title)
{
    for (const auto& inner : view->subviews()) {
        auto* const button = dynamic_cast<platform::Button*>(inner.get());
        if (button && button->title() == title)
            return button;
        if (platform::Button* const deeper = FindButton(inner.get(), title))
            return deeper;
    }
    return nullptr;
}

inline void Press(platform::Window& window, const std::string& title)
{
    desktop::click(*FindButton(window.contentView(), title));
}
