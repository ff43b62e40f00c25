#pragma once

// For this folder only.

#include "platform/base/loop.h"
#include "platform/ui/window.h"

#include <QAccessible>
#include <QWidget>
#include <memory>

namespace platform {

struct WindowPeer {
    std::unique_ptr<QWidget> widget;
    QWidget* menuBar = nullptr;
    bool isAuxiliary = false;
    bool ignoresMouse = false;
    bool isOnDesktop = false; // mapped, not only ordered to the front

    Size minimumFrameSize; // points
    QRect wantedGeometry;  // by the program; the user may have changed it since
    QRect settledGeometry; // where it was last, neither zoomed nor on the full screen
    QMargins settledMargins;
    Token endOfSettling;
    Rect lastFrame;
    Size lastContentSize;
    bool wasOnScreen = false;  // what changes before that isn't the user's doing
    bool setsGeometry = false; // the program changes it, not the user
    bool inLiveResize = false;
    Token endOfLiveResize;

    bool isTogglingFullScreen = false;
    Token endOfToggling;

    static void appear(Window& window); // on the screen
    static void moved(Window& window);
    static void settlePlace(Window& window);
    static void settlePlaceSoon(Window& window);
    static QRect unzoomedGeometry(const Window& window);
    static void followScreen(Window& window);
    static void sizeChanged(Window& window);
    static void setScale(Window& window, double scale);
    static void stateChanged(Window& window, Qt::WindowStates before);
    static void waitForFullScreen(Window& window, int pauses);
    static void setOwned(Window& window, bool owned); // by its parent, as the window manager sees it
    static void focusFirstResponder(Window& window); // as Qt sees it
};

Window* windowOf(const QWindow* window);
Window* windowOf(const QWidget* widget);

// For screen readers, which take a plain widget for decoration.
QAccessibleInterface* describeWindow(const QString& class_name, QObject* object);

inline QWidget& widgetOf(const Window& window)
{
    return *window.peer().widget;
}

// Takes the room at the top of the window, as high as it wants to be. The caller keeps the widget.
void setMenuBar(Window& window, QWidget* menu_bar);

} // namespace platform
