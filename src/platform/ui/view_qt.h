#pragma once

// For this folder only.

#include "platform/ui/view.h"

#include <QWidget>
#include <memory>

namespace platform {

// What stands for a view in Qt. A view that is a native control brings a widget that paints itself and handles what the
// view's own handlers leave; all others have a plain widget that calls View::draw.
struct Peer {
    std::unique_ptr<QWidget> widget;
    QWidget* container = nullptr; // inside the widget: for the subviews' widgets, when not the widget itself
    bool isNative = false;
    bool focusOnClick = false; // native controls only; others take the focus when they accept it
};

std::unique_ptr<Peer> nativePeer(std::unique_ptr<QWidget> widget);

// Has the widget's view paint it.
void paintView(QWidget& widget, const QPaintEvent& event);

// The new widget takes the old one's place, size and state.
void replaceWidget(View& view, std::unique_ptr<QWidget> widget);

// The view whose peer the widget is or belongs to; null for a widget of Qt's own.
View* viewOf(const QWidget* widget);

// A widget's fonts are made for the screen that it was on then; call this when that may have changed.
void renewFonts(QWidget& widget);

inline QWidget& widgetOf(const View& view)
{
    return *view.peer().widget;
}

// Edges go to whole pixels, so that neighbours touch.
QRect toPixels(const Rect& points, double scale);
Rect toPoints(const QRect& pixels, double scale);

} // namespace platform
