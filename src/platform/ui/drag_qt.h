#pragma once

// For this folder only.

#include <QEvent>

namespace platform {

class Window;

// Hands what is dragged over a window to its views. False when none wants it: Qt's own text fields may.
bool handleDrag(Window& window, QEvent& event);

} // namespace platform
