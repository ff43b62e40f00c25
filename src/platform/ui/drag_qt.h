#pragma once

// For this folder only.

#include <QEvent>

namespace platform {

class Window;

// Hands what is dragged over a window to its views.
void handleDrag(Window& window, QEvent& event);

} // namespace platform
