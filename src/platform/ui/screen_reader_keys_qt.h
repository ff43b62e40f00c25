#pragma once

// For this folder only.

class QKeyEvent;
class QWindow;

namespace platform {

// Screen readers hear of each key before the program does, and keep those that they read with. The others come to the
// window anew. False when nobody can be asked: this one goes its usual way.
bool tellScreenReader(QWindow& window, const QKeyEvent& key);

} // namespace platform
