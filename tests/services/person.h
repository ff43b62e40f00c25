#pragma once

#include "windows/dialogs/during_modal.h"

// Presses the button with this title as soon as a window asks for it.
inline void PressWhenAsked(const std::string& title)
{
    static platform::Token timer;
    timer = platform::timer(5, [title] {
        platform::Window* const modal = platform::Application::shared().modalWindow();
        if (modal && FindButton(modal->contentView(), title))
            Press(*modal, title);
        else
            PressWhenAsked(title);
    });
}
