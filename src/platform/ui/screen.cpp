/*
 * Turns Qt's screens into Screen values that have a place both in pixels and in points, and finds
 * the one that a rectangle belongs to. screens() builds the list anew on each call: first the
 * pixel frames, then layOut() moves the point frames until neighbours touch, and only then come
 * the visible frames, which depend on the result. The lookups choose from such a list, so a Screen
 * is a copy that doesn't follow later changes of the desktop.
 */
#include "platform/ui/screen.h"

#include "platform/ui/application.h"
#include "platform/ui/screen_qt.h"

#include <QGuiApplication>
#include <QScreen>
#include <algorithm>
#include <cmath>
#include <optional>

namespace platform {

namespace {

// 96 dots per inch count as 1. So 120 gives 1.25, 100 is rounded down to 1, and 72 is raised to 1.
double scaleOf(const QScreen& screen)
{
    return std::max(1.0, std::round(screen.logicalDotsPerInch() / 96 * 4) / 4);
}

// Where a screen lies beside one that has its place already: as far along their common edge as in pixels.
std::optional<Point> placeBeside(const Screen& screen, const Screen& placed)
{
    const Rect& ours = screen.pixelFrame;
    const Rect& theirs = placed.pixelFrame;
    // The offset is divided by the scale of the placed screen, not our own: 300 pixels below its
    // top at scale 1.5 are 200 points below it.
    const Point along = {
        placed.frame.x + (ours.x - theirs.x) / placed.scale, placed.frame.y + (ours.y - theirs.y) / placed.scale};
    // Both comparisons are strict, so screens that meet only at a corner are no neighbours.
    if (ours.y < theirs.bottom() && theirs.y < ours.bottom()) {
        if (ours.x == theirs.right())
            return Point{placed.frame.right(), along.y};
        if (ours.right() == theirs.x)
            return Point{placed.frame.x - screen.frame.width, along.y};
    }
    if (ours.x < theirs.right() && theirs.x < ours.right()) {
        if (ours.y == theirs.bottom())
            return Point{along.x, placed.frame.bottom()};
        if (ours.bottom() == theirs.y)
            return Point{along.x, placed.frame.y - screen.frame.height};
    }
    return std::nullopt;
}

// From the primary screen outwards; one that touches no other keeps the place that its own scale gives.
void layOut(std::vector<Screen>& all)
{
    std::vector<Screen*> waiting;
    for (Screen& screen : all)
        waiting.push_back(&screen);
    std::vector<Screen*> placed;
    // Also moves the screen when it finds a neighbour; its size stays.
    const auto touches = [&](Screen* screen) {
        for (const Screen* other : placed)
            if (const auto origin = placeBeside(*screen, *other)) {
                screen->frame = {origin->x, origin->y, screen->frame.width, screen->frame.height};
                return true;
            }
        return false;
    };
    // Each round places one screen. In the first nothing is placed yet, so the front one is taken
    // where it is; the same happens later to a screen without a neighbour, and others can then be
    // laid beside it.
    while (!waiting.empty()) {
        auto next = std::find_if(waiting.begin(), waiting.end(), touches);
        if (next == waiting.end())
            next = waiting.begin();
        placed.push_back(*next);
        waiting.erase(next);
    }
}

template<class Area>
Screen screenWithMostOf(const Rect& rect, const std::vector<Screen>& all, Area area)
{
    if (all.empty())
        return {};
    // The first screen stays the answer unless another shares more than an area of 0, and a later
    // one has to share strictly more to replace it.
    const Screen* best = &all.front();
    double best_area = 0;
    for (const Screen& screen : all) {
        const Rect common = rect.intersection(area(screen));
        if (common.width * common.height > best_area) {
            best_area = common.width * common.height;
            best = &screen;
        }
    }
    return *best;
}

} // namespace

QPoint primaryOrigin()
{
    const QScreen* const primary = QGuiApplication::primaryScreen();
    return primary ? primary->geometry().topLeft() : QPoint();
}

QRect toDesktop(const Rect& pixels)
{
    // Corner and size are rounded separately, so the size doesn't change with the position: 10.4
    // wide becomes 10 wherever it lies.
    const QPoint origin(int(std::lround(pixels.x)), int(std::lround(pixels.y)));
    const QSize size(int(std::lround(pixels.width)), int(std::lround(pixels.height)));
    return QRect(origin, size).translated(primaryOrigin());
}

Rect fromDesktop(const QRect& pixels)
{
    const QRect own = pixels.translated(-primaryOrigin());
    return {double(own.x()), double(own.y()), double(own.width()), double(own.height())};
}

Rect Screen::toPixels(const Rect& points) const
{
    // With scale 1.5, frame.x 1280 and pixelFrame.x 1920, the point 1380 lies at pixel 1920 + 100
    // * 1.5 = 2070.
    return {pixelFrame.x + (points.x - frame.x) * scale, pixelFrame.y + (points.y - frame.y) * scale,
        points.width * scale, points.height * scale};
}

Rect Screen::toPoints(const Rect& pixels) const
{
    return {frame.x + (pixels.x - pixelFrame.x) / scale, frame.y + (pixels.y - pixelFrame.y) / scale,
        pixels.width / scale, pixels.height / scale};
}

std::vector<Screen> screens()
{
    std::vector<Screen> all;
    for (const QScreen* qt : QGuiApplication::screens()) {
        Screen screen;
        screen.scale = scaleOf(*qt);
        screen.pixelFrame = fromDesktop(qt->geometry());
        screen.visiblePixelFrame = fromDesktop(qt->availableGeometry());
        // Only provisional: the size is final, but layOut() may still change the origin.
        screen.frame = {screen.pixelFrame.x / screen.scale, screen.pixelFrame.y / screen.scale,
            screen.pixelFrame.width / screen.scale, screen.pixelFrame.height / screen.scale};
        // Compares with earlier screens only, so the first of several with the same frame isn't
        // marked.
        screen.mirrorsAnother = std::any_of(
            all.begin(), all.end(), [&](const Screen& other) { return other.pixelFrame == screen.pixelFrame; });
        all.push_back(screen);
    }

    layOut(all);
    for (Screen& screen : all)
        screen.visibleFrame = screen.toPoints(screen.visiblePixelFrame);
    return all;
}

Screen mainScreen()
{
    if (const Window* key = Application::shared().keyWindow())
        return key->screen();
    const std::vector<Screen> all = screens();
    return all.empty() ? Screen{} : all.front();
}

Screen screenOfPixels(const Rect& pixels)
{
    return screenWithMostOf(pixels, screens(), [](const Screen& screen) { return screen.pixelFrame; });
}

Screen screenOfPixels(const Rect& pixels, double scale)
{
    std::vector<Screen> same = screens();
    // Scales are whole quarters, which a double holds exactly, so they can be compared directly.
    std::erase_if(same, [scale](const Screen& screen) { return screen.scale != scale; });
    return same.empty() ? screenOfPixels(pixels)
                        : screenWithMostOf(pixels, same, [](const Screen& screen) { return screen.pixelFrame; });
}

Screen screenOfPoints(const Rect& points)
{
    return screenWithMostOf(points, screens(), [](const Screen& screen) { return screen.frame; });
}

} // namespace platform
