#pragma once

#include "foundation/rectangle.h"
#include "painting/pixels.h"
#include "platform/graphics/geometry.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

namespace platform {
class View;
class Window;
} // namespace platform

class LContentView;
class LWindowDelegate;
class LResizable;
class LScrollView;
class LWindow;

// The unit of dialog layouts: the average character of the system font.
struct LCharacterSize {
    float widthPixels = 8;
    float heightPixels = 17;
    float widthPoints = 8;
    float heightPoints = 17;
};

// The desktop's side of a window: its native window and view, its measures, its place on the screen. Only LWindow
// derives from it, by way of the operations on a window's controls.
//
// Sizes and positions are in pixels. Screen positions count from the top left corner of the primary screen, client
// positions from that of the window's content.
class LWindowBase {
public:
    LWindowBase(const LWindowBase&) = delete;
    LWindowBase& operator=(const LWindowBase&) = delete;

    LWindow* Self();
    const LWindow* Self() const;

    // Null before the window is created and after it is destroyed.
    LContentView* ContentView() const { return m_view.get(); }
    platform::Window* GetNativeWindow() const { return m_native_window.get(); } // null for an embedded window
    LWindowDelegate* Manager() const { return m_manager.get(); }

    // Created and not about to close. Whatever may outlive its window asks this first.
    bool IsAlive() const;
    bool IsVisible() const;
    bool IsInitialised() const { return m_initialised; } // its first show is done
    bool IsTopLevel() const { return m_top_level; }      // has a native window of its own
    bool IsEmbedded() const { return !m_top_level && m_scroll_view; }
    LWindow* GetTopLevelWindow() const; // the one whose native window holds this one's view; may be this one

    // False while the window's LResizable handles a new size: no progress window opens over it then.
    bool IsResizeIdle() const { return m_resize_idle; }
    void SetResizeIdle(bool idle) { m_resize_idle = idle; }

    // The content view, for workers that post to the window. From any thread.
    std::weak_ptr<platform::View> Address() const;

    // Marks everything in the window for drawing.
    void Redraw();

    // An embedded window has got another size from its host.
    virtual void Relayout() {}

    const LCharacterSize& CharacterSize() const { return m_character_size; }
    void SetCharacterSize(const LCharacterSize& size) { m_character_size = size; }

    double GetScaleFactor() const; // pixels in a point, at least 1
    LPixelPoint PointsToPixels(platform::Point point) const;
    LRectangle PointsRectToPixels(const platform::Rect& rect) const;

    LPixelSize GetClientSize() const;
    LPixelSize GetPlacementSize() const; // as stored in the settings: without the status bar
    LPixelSize GetWindowSize() const;    // with frame and title bar
    LPixelPoint GetPosition() const;
    LPixelPoint GetViewPosition(const platform::View* view) const; // on the screen
    LRectangle GetWindowRect() const;

    // Between the pixels of one of the window's views and the screen's.
    LPixelPoint ClientToScreen(const platform::View* view, LPixelPoint point) const;
    LPixelPoint ScreenToClient(const platform::View* view, LPixelPoint point) const;
    platform::Point ClientToScreenPoint(LPixelPoint point) const; // screen points, for menus

    virtual void SetWindowRect(int32_t x, int32_t y, int32_t width, int32_t height, bool keep_on_screen);
    virtual void SetSize(int32_t width, int32_t height);
    void SetWindowSize(int32_t client_width, int32_t client_height); // the top left corner stays where it is
    void SetMinClientSize(int32_t width, int32_t height);

    // Takes the place and size that SaveWindowState has stored, as far as they fit the window's screen.
    void RestorePlacement(const std::string& section, LPixelSize size, LPixelSize minimum, bool zoomed_by_default);

    void SetResizableHandler(LResizable* handler);

protected:
    LWindowBase();
    virtual ~LWindowBase();

    enum class Placement { None, CentredOnParent, CentredOnScreen, Explicit };

    void SetContentView(std::shared_ptr<LContentView> view);

    // The view that stands for the window on the screen: of an embedded window with scrollers the scroll view.
    platform::View* StandingView() const;

    std::shared_ptr<LContentView> m_view;
    std::shared_ptr<platform::Window> m_native_window;
    std::shared_ptr<LWindowDelegate> m_manager;
    LScrollView* m_scroll_view = nullptr; // of an embedded window, which owns it

    LCharacterSize m_character_size;
    Placement m_placement = Placement::None;
    bool m_closing = false;
    bool m_panel = false;
    bool m_top_level = false;
    bool m_horizontal_scroller = false;
    bool m_vertical_scroller = false;
    bool m_initialised = false;
    bool m_resize_idle = true;
    bool m_modal = false;

private:
    mutable std::mutex m_address_lock;
    std::weak_ptr<platform::View> m_address;
};
