/*
 * Answers where screens, windows and their bars lie, mostly in whole pixels and starting from a
 * view. A view leads to its native window and that window's screen, or to the main screen when it
 * has no window. Platform rectangles are cut to whole pixels by LToRectangle on the way out. The
 * status bar is an item of the LWindow, so its functions work through that one.
 */
#include "windows/screens.h"

#include "platform/ui/window.h"
#include "windows/command_ids.h"
#include "windows/content_view.h"
#include "windows/window.h"

#include <algorithm>

using platform::Rect;
using platform::Screen;
using platform::View;
using platform::Window;

namespace {

constexpr double kStatusBarHeight = 30; // points

Rect Union(const Rect& a, const Rect& b)
{
    const double x = std::min(a.x, b.x);
    const double y = std::min(a.y, b.y);
    return {x, y, std::max(a.right(), b.right()) - x, std::max(a.bottom(), b.bottom()) - y};
}

Screen ScreenOfView(const View* view)
{
    return LGetWindowScreen(view ? view->window() : nullptr);
}

} // namespace

double LGetViewBackingScale(const View* view)
{
    const Window* const window = view ? view->window() : nullptr;
    return std::max(window ? window->scale() : platform::mainScreen().scale, 1.0);
}

std::optional<LPaintedView> LGetPaintedView(const View* view)
{
    if (!view)
        return std::nullopt;
    const double scale = LGetViewBackingScale(view);
    const platform::Size size = view->bounds().size();
    return LPaintedView{{int32_t(size.width * scale), int32_t(size.height * scale)}, scale};
}

Screen LGetWindowScreen(const Window* window)
{
    return window ? window->screen() : platform::mainScreen();
}

// Cuts the edges, not the size: x 10.5 with width 20.5 gives left 10 and right 31, thus a width of
// 21. Negative values are cut towards zero.
LRectangle LToRectangle(const Rect& pixels)
{
    return {int32_t(pixels.x), int32_t(pixels.y), int32_t(pixels.right()), int32_t(pixels.bottom())};
}

LRectangle LGetScreenRect(int index)
{
    const std::vector<Screen> screens = platform::screens();
    // An index equal to the count is still valid, since screen 1 is the first element.
    if (index < 0 || screens.empty() || size_t(index) > screens.size())
        return {};
    if (index > 0)
        return LToRectangle(screens[size_t(index) - 1].pixelFrame);
    Rect all = screens[0].pixelFrame;
    for (const Screen& screen : screens) {
        // A screen from 0 to 1920 and one from -1280 to 0 together reach from -1280 to 1920.
        if (!screen.mirrorsAnother)
            all = Union(all, screen.pixelFrame);
    }
    return LToRectangle(all);
}

LRectangle LGetWindowScreenWorkArea(const View* view)
{
    return LToRectangle(ScreenOfView(view).visiblePixelFrame);
}

LRectangle LGetWindowScreenRect(const View* view)
{
    return LToRectangle(ScreenOfView(view).pixelFrame);
}

LRectangle LGetViewWindowRect(const View* view)
{
    const LWindow* const window = LGetWindowOfView(view);
    if (!window)
        return {};
    if (window->IsTopLevel())
        return LToRectangle(window->GetNativeWindow()->framePixels());
    const LPixelPoint position = window->GetPosition();
    const LPixelSize size = window->GetWindowSize();
    return {position.x, position.y, position.x + size.width, position.y + size.height};
}

int32_t LGetTitleBarHeight(const View* view)
{
    const LWindow* const window = LGetWindowOfView(view);
    if (!window || !window->IsTopLevel())
        return 0;
    const Window& native = *window->GetNativeWindow();
    // What the frame has beyond its content, in points: 630 less 600 is 30, which makes 60 pixels
    // at scale 2.
    const double height = native.frame().height - native.contentRect().height;
    return LRoundPixels(height * native.scale());
}

int32_t LGetStatusBarHeight(const LWindow& window)
{
    return window.GetItem(kStatusBar) ? int32_t(kStatusBarHeight * window.GetScaleFactor()) : 0;
}

int32_t LLayoutStatusBarView(const View* view, int32_t width, int32_t height)
{
    LWindow* const window = LGetWindowOfView(view);
    const int32_t bar_height = window ? LGetStatusBarHeight(*window) : 0;
    // At scale 1.5 the bar is 45 pixels high; in a client area of 400 it starts at 355.
    if (bar_height)
        window->SetItemRect(kStatusBar, 0, window->GetClientSize().height - bar_height, width, bar_height);
    return height - bar_height;
}
