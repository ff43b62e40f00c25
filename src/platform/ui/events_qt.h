#pragma once

// For this folder only.

#include <QApplication>

namespace platform {

// Takes the events of our windows before Qt's widgets do: see events.cpp.
class DesktopApplication : public QApplication {
public:
    DesktopApplication(int& argument_count, char** arguments);

    bool notify(QObject* receiver, QEvent* event) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;
};

// The mouse buttons that are down as far as the window knows. One whose press had to wait for keys may be up by now.
Qt::MouseButtons pressedButtons();

} // namespace platform
