#pragma once

#include "foundation/rectangle.h"
#include "painting/paint_context.h"
#include "platform/ui/screen.h"

#include <optional>

namespace platform {
class View;
class Window;
} // namespace platform

class LWindow;

// Screen positions are pixels from the top left corner of the primary screen; a screen to its left has negative ones.

// Pixels in a point of the view's screen, of the main screen for a view without a window.
double LGetViewBackingScale(const platform::View* view);

// What a paint context has to know of a view; nothing without one.
std::optional<LPaintedView> LGetPaintedView(const platform::View* view);

platform::Screen LGetWindowScreen(const platform::Window* window);

// 0: all screens together; from 1 on the single ones. Empty when there is none with that number.
LRectangle LGetScreenRect(int index);
LRectangle LGetWindowScreenWorkArea(const platform::View* view); // without panels and docks
LRectangle LGetWindowScreenRect(const platform::View* view);

// The frame of the view's window, or of the embedded window whose content it is.
LRectangle LGetViewWindowRect(const platform::View* view);

int32_t LGetTitleBarHeight(const platform::View* view); // with the menu bar, if the window has one

// 0 for a window without one.
int32_t LGetStatusBarHeight(const LWindow& window);

// Puts the status bar, if the window has one, at the bottom of the client area; returns the height that is left.
int32_t LLayoutStatusBarView(const platform::View* view, int32_t width, int32_t height);

LRectangle LToRectangle(const platform::Rect& pixels); // cut to whole pixels
