#pragma once

// For this folder only.

#include "platform/ui/text_field.h"

#include <QClipboard>
#include <QLineEdit>

namespace platform {

// Asks the field's editor before it pastes, and makes one line of what comes in.
class LineEdit : public QLineEdit {
public:
    void pasteLine(QClipboard::Mode from = QClipboard::Clipboard);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    bool mayPaste();
    void pasteIfAllowed();
};

// In the view whose peer the widget is or belongs to, as if the user had clicked there.
void beginEditing(const QWidget& text);

LineEdit& lineEditOf(const TextField& field);

} // namespace platform
