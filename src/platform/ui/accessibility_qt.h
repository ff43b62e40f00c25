#pragma once

// For this folder only.

class QString;
class QWidget;

namespace platform {

class View;

// From now on assistive programs learn what our views show.
void describeViews();

// Qt tells of the same name again, too. A screen reader that looks at each, ten times a second, says nothing else.
void setSpokenName(QWidget& widget, const QString& name);

// Whether a press that an assistive program asks for counts: those reach also windows that wait for another one, which
// neither the mouse nor a key does.
bool canBePressed(const View& view);

// Tells them which of the things that a view paints has the keyboard.
void nameFocusedItem(View& view);

} // namespace platform
