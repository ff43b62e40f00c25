#pragma once

// For this folder only.

class QEvent;
class QKeyEvent;
class QObject;
class QWindow;

namespace platform {

// Screen readers hear of each key before the program does, and keep those that they read with. The others come to the
// window anew. False when nobody can be asked: this one goes its usual way.
bool tellScreenReader(QWindow& window, const QKeyEvent& key);

// Composed letters, Alt with the letter of a button or menu, and the mouse come past the screen reader. True when they
// have to wait because it still has keys that were pressed before them; they come anew, too.
bool waitsForKeys(QObject& receiver, const QEvent& event);

} // namespace platform
