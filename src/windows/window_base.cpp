/*
 * Places and measures a window and converts between its three kinds of coordinates: pixels of the
 * client area, points of the views and pixels of the screen. Callers deal in pixels, so sizes and
 * positions are multiplied or divided by the scale on their way to the views. A window either has
 * a native window of its own or is embedded in another's view, and many methods choose by that.
 * RestorePlacement reads what LWindow::SaveWindowState stored and ends in SetWindowRect. While
 * full screen is being entered or left, redrawing and resizing are handed to the manager.
 */
#include "windows/window_base.h"

#include "foundation/settings/settings.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/screens.h"
#include "windows/scroll_view.h"
#include "windows/window.h"
#include "windows/window_delegate.h"

#include <algorithm>

using platform::Point;
using platform::Rect;
using platform::View;
using platform::Window;

namespace {

Rect FromRectangle(int32_t x, int32_t y, int32_t width, int32_t height)
{
    return {double(x), double(y), double(width), double(height)};
}

// What title bar, menu bar and borders add to the content, in pixels.
LPixelSize FrameSurplus(const Window& native)
{
    // At scale 2, a frame of 400 by 328 points around a content of 400 by 300 gives {0, 56}.
    const Rect frame = native.frame();
    const Rect content = native.contentRect();
    const double scale = native.scale();
    return {LRoundPixels((frame.width - content.width) * scale), LRoundPixels((frame.height - content.height) * scale)};
}

// The upper limit counts where the two contradict each other.
int32_t Clamp(int32_t value, int32_t low, int32_t high)
{
    // Clamp(5, 10, 8) gives 8. std::clamp may not be called with such limits.
    return std::min(std::max(value, low), high);
}

} // namespace

LWindowBase::LWindowBase()
{
    const float scale = float(platform::mainScreen().scale);
    m_character_size.widthPixels *= scale;
    m_character_size.heightPixels *= scale;
}

LWindowBase::~LWindowBase() = default;

LWindow* LWindowBase::Self()
{
    // The cast isn't checked, so it relies on the object being an LWindow. In the constructor and
    // destructor of this base that part doesn't exist, and Self must not be used there.
    return static_cast<LWindow*>(this);
}

const LWindow* LWindowBase::Self() const
{
    return static_cast<const LWindow*>(this);
}

void LWindowBase::SetContentView(std::shared_ptr<LContentView> view)
{
    m_view = std::move(view);
    // The lock covers the weak copy, not m_view: other threads have to go through Address.
    std::lock_guard guard(m_address_lock);
    m_address = m_view;
}

std::weak_ptr<View> LWindowBase::Address() const
{
    std::lock_guard guard(m_address_lock);
    return m_address;
}

View* LWindowBase::StandingView() const
{
    // With scrollers, the view that stands in the parent is the scroll view around the content.
    // The result is null if the content isn't inside one.
    if (!m_horizontal_scroller && !m_vertical_scroller)
        return m_view.get();
    View* view = m_view.get();
    while (view && !dynamic_cast<LNativeScrollView*>(view))
        view = view->superview();
    return view;
}

bool LWindowBase::IsAlive() const
{
    // m_closing ends this at once, even while the view is still attached.
    return m_view && !m_closing && (m_view->superview() || m_view->window());
}

bool LWindowBase::IsVisible() const
{
    if (!IsEmbedded())
        return m_native_window && m_native_window->isVisible();
    const View* const view = StandingView();
    return view && view->superview() && !view->isHiddenOrHasHiddenAncestor();
}

LWindow* LWindowBase::GetTopLevelWindow() const
{
    // For an embedded window this leads to the window around it, as the native window's content
    // view belongs to that one.
    const Window* const native = m_view ? m_view->window() : nullptr;
    return native ? LGetWindowOfView(native->contentView()) : nullptr;
}

void LWindowBase::Redraw()
{
    if (m_manager && m_manager->isWindowTogglingFullScreen())
        m_manager->redrawWindowOnExitingFullScreen();
    else if (View* const view = StandingView())
        view->setNeedsDisplay();
}

double LWindowBase::GetScaleFactor() const
{
    return LGetViewBackingScale(m_view.get());
}

LPixelPoint LWindowBase::PointsToPixels(Point point) const
{
    const double scale = GetScaleFactor();
    return {LRoundPixels(point.x * scale), LRoundPixels(point.y * scale)};
}

LRectangle LWindowBase::PointsRectToPixels(const Rect& rect) const
{
    // Position and size are rounded apart, so that a view keeps its size wherever it lies. At
    // scale 2, x 0.3 and width 1.3 become 1 and 3, hence right is 4, though the edge itself, 3.2,
    // would round to 3.
    const auto [x, y] = PointsToPixels(rect.origin());
    const auto [width, height] = PointsToPixels({rect.width, rect.height});
    return {x, y, x + width, y + height};
}

LPixelSize LWindowBase::GetClientSize() const
{
    if (!m_view)
        return {};
    const LRectangle frame = PointsRectToPixels(m_view->frame());
    return {frame.Width(), frame.Height()};
}

LPixelSize LWindowBase::GetPlacementSize() const
{
    const LPixelSize size = GetClientSize();
    return {size.width, size.height - LGetStatusBarHeight(*Self())};
}

LPixelSize LWindowBase::GetWindowSize() const
{
    const View* const view = StandingView();
    if (!view)
        return {};
    // With a native window this includes title bar and borders; an embedded one counts its scroll
    // view, if it has one.
    const LRectangle frame =
        m_native_window ? LToRectangle(m_native_window->framePixels()) : PointsRectToPixels(view->frame());
    return {frame.Width(), frame.Height()};
}

LPixelPoint LWindowBase::GetPosition() const
{
    if (!m_native_window)
        return GetViewPosition(m_view.get());
    const Rect frame = m_native_window->framePixels();
    return {int32_t(frame.x), int32_t(frame.y)};
}

LPixelPoint LWindowBase::GetViewPosition(const View* view) const
{
    return ClientToScreen(view, {});
}

LRectangle LWindowBase::GetWindowRect() const
{
    return LGetViewWindowRect(m_view.get());
}

LPixelPoint LWindowBase::ClientToScreen(const View* view, LPixelPoint point) const
{
    // Without a window to convert by, the point comes back unchanged. Otherwise it goes from
    // client pixels to points, through the view and the window to the screen, and there to pixels
    // again: at scale 2, client pixel 30 starts as point 15.
    if (!IsAlive() || !view || !view->window())
        return point;
    const double scale = GetScaleFactor();
    const Window& native = *view->window();
    const Point on_screen = native.toScreen(view->toWindow(Point{point.x / scale, point.y / scale}));
    const Rect pixels = native.screen().toPixels({on_screen.x, on_screen.y, 0, 0});
    return {LRoundPixels(pixels.x), LRoundPixels(pixels.y)};
}

LPixelPoint LWindowBase::ScreenToClient(const View* view, LPixelPoint point) const
{
    if (!IsAlive() || !view || !view->window())
        return point;
    const Window& native = *view->window();
    // The rectangle of 1 by 1 is there because toPoints takes one; its origin alone is used.
    const Point on_screen = native.screen().toPoints(FromRectangle(point.x, point.y, 1, 1)).origin();
    return PointsToPixels(view->fromWindow(native.fromScreen(on_screen)));
}

Point LWindowBase::ClientToScreenPoint(LPixelPoint point) const
{
    if (!m_view || !m_view->window())
        return {};
    // The same way as ClientToScreen, but it stops at points of the screen and gives the origin
    // when there is no window.
    const double scale = GetScaleFactor();
    return m_view->window()->toScreen(m_view->toWindow(Point{point.x / scale, point.y / scale}));
}

void LWindowBase::SetWindowRect(int32_t x, int32_t y, int32_t width, int32_t height, bool keep_on_screen)
{
    if (!m_native_window || width <= 0 || height <= 0)
        return;
    m_placement = Placement::Explicit;
    Rect rect = FromRectangle(x, y, width, height);
    if (keep_on_screen) {
        // The size is cut to the screen first, or std::clamp would get a lower limit above the
        // upper one. On a screen from 0 to 1920, a width of 800 at x 1500 moves to 1120.
        const Rect screen = platform::screenOfPixels(rect).pixelFrame;
        rect.width = std::min(rect.width, screen.width);
        rect.height = std::min(rect.height, screen.height);
        rect.x = std::clamp(rect.x, screen.x, screen.right() - rect.width);
        rect.y = std::clamp(rect.y, screen.y, screen.bottom() - rect.height);
    }
    m_native_window->setFramePixels(rect);
}

void LWindowBase::SetSize(int32_t width, int32_t height)
{
    SetWindowSize(width, height);
}

void LWindowBase::SetWindowSize(int32_t client_width, int32_t client_height)
{
    if (!m_native_window)
        return;
    // Leaving full screen may take a while. If it is under way after this, the manager keeps the
    // size and applies it at the end, as the frame measured now would be the wrong one.
    if (m_native_window->isFullScreen())
        m_native_window->toggleFullScreen();
    if (m_manager->isWindowTogglingFullScreen()) {
        m_manager->setWindowSizeOnExitingFullScreen({client_width, client_height});
        return;
    }
    // The caller names the content, the native window takes the frame. A size of zero or less
    // counts as 1.
    const LPixelSize surplus = FrameSurplus(*m_native_window);
    Rect frame = m_native_window->framePixels();
    frame.width = std::max(client_width, 1) + surplus.width;
    frame.height = std::max(client_height, 1) + surplus.height;
    m_native_window->setFramePixels(frame);
}

void LWindowBase::SetMinClientSize(int32_t width, int32_t height)
{
    if (!m_native_window)
        return;
    // Never more than the screen holds: on a small one a part of the window could not be reached.
    const LRectangle area = LGetWindowScreenWorkArea(m_view.get());
    const double scale = GetScaleFactor();
    // The native limit is for the frame and in points, so the content's minimum is converted and
    // gets its borders before it is compared with the work area.
    const platform::Size size = m_native_window->frameForContentRect({0, 0, width / scale, height / scale}).size();
    m_native_window->setMinimumFrameSize(
        {std::min(size.width, area.Width() / scale), std::min(size.height, area.Height() / scale)});
}

void LWindowBase::RestorePlacement(
    const std::string& section, LPixelSize size, LPixelSize minimum, bool zoomed_by_default)
{
    if (!IsAlive() || !m_native_window)
        return;
    const std::string maximized = LSettings::GetString(section, "Maximized");
    // An empty string means that nothing was stored yet, and the caller's default decides.
    const bool is_zoomed = maximized.empty() ? zoomed_by_default : maximized != "0";
    const auto saved = [&section](
                           const char* key, int32_t otherwise) { return LSettings::GetInt32(section, key, otherwise); };

    LRectangle area = LGetWindowScreenWorkArea(m_view.get());
    if (!m_view->routeView()) {
        // A window that belongs to no other comes back on the screen where it was, if that is still there.
        const auto stored = [&section](const char* key) { return LSettings::GetInt32(section, key, 0); };
        // With nothing stored this rectangle is empty and meets no screen, so the work area found
        // above stays.
        const Rect place = FromRectangle(stored("X"), stored("Y"), stored("Width"), stored("Height"));
        const platform::Screen screen = platform::screenOfPixels(place);
        if (!screen.pixelFrame.intersection(place).isEmpty())
            area = LToRectangle(screen.visiblePixelFrame);
    }
    // The minimum gives way on a small screen: with least 500 and most 400, the result is 400.
    const auto fitting = [&saved](const char* key, int32_t otherwise, int32_t least, int32_t most) {
        return Clamp(saved(key, otherwise), std::min(least, most), most);
    };
    // What was stored is the content without the status bar.
    const LPixelSize surplus = FrameSurplus(*m_native_window);
    // The surplus is taken off the limit and added to the result, so the whole frame fits: an area
    // of 1920 and a surplus of 10 allow a content of 1910.
    const int32_t width = fitting("Width", size.width, minimum.width, area.Width() - surplus.width) + surplus.width;
    int32_t height = fitting("Height", size.height, minimum.height, area.Height() - surplus.height) + surplus.height;
    // A stored height of 600 with a surplus of 28 and a status bar of 20 gives 648. The bar wasn't
    // part of the limit above, hence the second one here.
    height = std::min(height + LGetStatusBarHeight(*Self()), area.Height());

    const int32_t x = saved("X", 200);
    const int32_t y = saved("Y", 200);
    // max comes last, so left and top win if the two limits contradict each other, and the title
    // bar stays within reach.
    SetWindowRect(std::max(std::min(x, area.right - width), area.left),
        std::max(std::min(y, area.bottom - height), area.top), width, height, false);
    // Zooming follows the placing, so that the window has the restored frame to return to.
    // Otherwise it is shown here, but not before it has been initialised.
    if (is_zoomed)
        m_native_window->zoom();
    else if (m_initialised)
        Self()->Show(true);
}

void LWindowBase::SetResizableHandler(LResizable* handler)
{
    // Without a manager the handler is dropped, not kept for later.
    if (m_manager)
        m_manager->setResizableHandler(handler);
}
