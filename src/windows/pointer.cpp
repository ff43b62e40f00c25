/*
 * Tells where the mouse pointer is and which rectangle it covers. For a view, the position goes
 * from the screen through the window into the view and is then scaled to pixels.
 */
#include "windows/pointer.h"

#include "platform/ui/application.h"
#include "windows/screens.h"

#include <cmath>

using platform::Application;
using platform::Point;

constexpr int32_t kWidth = 11;
constexpr int32_t kHeight = 17;

LPixelPoint LGetMouseScreenPixel()
{
    const Point pixel = Application::shared().mousePixel();
    return {int32_t(std::floor(pixel.x)), int32_t(std::floor(pixel.y))};
}

LRectangle LGetCursorRect(const platform::View* view)
{
    LPixelPoint corner = LGetMouseScreenPixel();
    if (view) {
        if (!view->window())
            return {};
        const Point point = view->fromWindow(view->window()->fromScreen(Application::shared().mouseLocation()));
        const double scale = LGetViewBackingScale(view);
        // Left of or above the view the values are negative: floor turns -0.5 into -1, where a
        // plain cast would give 0.
        corner = {int32_t(std::floor(point.x * scale)), int32_t(std::floor(point.y * scale))};
    }
    return {corner.x, corner.y, corner.x + kWidth, corner.y + kHeight};
}
