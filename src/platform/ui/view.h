#pragma once

#include "platform/graphics/cursor.h"
#include "platform/ui/accessible_content.h"
#include "platform/ui/responder.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

class Canvas;
struct Drag;
class Window;
struct Peer;

struct Insets {
    double left = 0;
    double top = 0;
    double right = 0;
    double bottom = 0;
};

// A rectangle of a window that paints itself and receives events. Frames are in points of the superview, with the
// origin at the top left; on the screen their edges lie on whole pixels. Views exist on the main thread, after the
// application has started, and are made with std::make_shared.
class View : public Responder {
public:
    explicit View(const Rect& frame = {});
    ~View() override;

    // The tree. A view that leaves it stays allocated until the event that is being handled is done.
    void addSubview(std::shared_ptr<View> view);
    void removeFromSuperview();
    void sendToBack(); // behind all others of its superview
    View* superview() const { return m_superview; }
    const std::vector<std::shared_ptr<View>>& subviews() const { return m_subviews; }
    Window* window() const;
    bool isDescendantOf(const View& other) const; // of itself too

    // What its owner calls it.
    int64_t tag() const { return m_tag; }
    void setTag(int64_t tag) { m_tag = tag; }

    Rect frame() const { return m_frame; }
    Rect bounds() const { return {0, 0, m_frame.width, m_frame.height}; }
    virtual void setFrame(const Rect& frame);
    void setFrameOrigin(Point origin) { setFrame({origin.x, origin.y, m_frame.width, m_frame.height}); }
    void setFrameSize(Size size) { setFrame({m_frame.x, m_frame.y, size.width, size.height}); }
    void setInsets(const Insets& insets); // native controls: room between the frame and what is shown
    const Insets& insets() const { return m_insets; }
    Rect visibleRect() const;                // what its superviews leave of its bounds
    double scale() const { return m_scale; } // pixels for a point

    // Between this view's coordinates and those of the window's content view.
    Point toWindow(Point point) const;
    Point fromWindow(Point point) const;
    Rect toWindow(const Rect& rect) const;

    bool isHidden() const { return m_hidden; }
    bool isHiddenOrHasHiddenAncestor() const;
    void setHidden(bool hidden);
    virtual bool isEnabled() const { return true; }
    virtual void setEnabled(bool) {}

    // One unit of the canvas is one point. Views paint from the back to the front.
    virtual void draw(Canvas&, const Rect& dirty);
    virtual bool isOpaque() const { return false; }
    void setNeedsDisplay();
    void setNeedsDisplay(const Rect& rect);
    void displayNow();

    // The deepest visible view at a point of this view, or null.
    virtual View* hitTest(Point point);

    // The pointer came over this view or left it; also sent while a button is held, and to all views below the pointer.
    virtual void mouseEntered(const Event&) {}
    virtual void mouseExited(const Event&) {}

    // Something is dragged over this view (see drag.h). Whoever accepts it gets the rest; otherwise the views behind
    // are asked.
    virtual bool dragEntered(const Drag&) { return false; }
    virtual void dragMoved(const Drag&) {}
    virtual void dragExited() {}
    virtual bool dropped(const Drag&) { return false; }

    // Shortcuts: keys with Ctrl and function keys, offered to every view of the key window before the menu bar.
    virtual bool performKeyEquivalent(const Event&);

    // Whether Tab stops here, and whether a click makes this the first responder, if it accepts that.
    virtual bool canBecomeKeyView() const { return false; }
    virtual bool takesFocusOnClick() const { return true; }

    // Asked for each time; the view tells when the items are others, when one can be pressed or is checked now, or no
    // longer, and when the focus has moved to another one.
    virtual AccessibleContent accessibleContent() const { return {}; }
    virtual void pressAccessibleItem(int /* index */) {}
    void accessibleItemsDidChange();
    void accessibleStateDidChange(int index);
    void accessibleFocusDidMove(int index);

    // Told after the fact. frameDidChange also comes when the window's scale changes, as the size in pixels did.
    virtual void frameDidChange() {}
    virtual void didHide() {}
    virtual void didUnhide() {}
    virtual void didMoveToWindow() {}
    virtual void didEndLiveResize() {}

    void setToolTip(const std::string& text);
    std::string toolTip() const;
    void setCursor(std::optional<Cursor> cursor); // none: the superview's

    Responder* nextResponder() const override;

    Peer& peer() const { return *m_peer; } // for this folder only

protected:
    View(const Rect& frame, std::unique_ptr<Peer> peer);

    // Where the origin of the subviews lies in this view.
    virtual Point subviewOffset() const { return {}; }
    void placeSubviews(); // after the offset has changed
    virtual void subviewDidResize(View&) {}
    virtual void scaleDidChange() {}

private:
    friend class Window;
    friend struct WindowPeer;
    void placePeer();
    void setScale(double scale);
    void movedToWindow();
    void liveResizeEnded();
    void visibilityChanged(bool hidden);

    std::unique_ptr<Peer> m_peer;
    View* m_superview = nullptr;
    Window* m_window = nullptr; // of a content view only
    std::vector<std::shared_ptr<View>> m_subviews;
    Rect m_frame;
    Insets m_insets;
    double m_scale = 1; // of the window that it is or was in
    int64_t m_tag = 0;
    bool m_hidden = false;
};

} // namespace platform
