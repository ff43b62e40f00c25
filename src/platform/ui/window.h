#pragma once

#include "platform/ui/screen.h"
#include "platform/ui/view.h"

#include <memory>
#include <string>
#include <vector>

namespace platform {

class FieldEditor;
class TextField;
class Window;
struct WindowPeer;

enum WindowStyle : unsigned {
    kBorderless = 0,
    kTitled = 1,
    kClosable = 2,
    kMiniaturizable = 4,
    kResizable = 8,
};

enum class WindowLevel { Normal, Floating, ModalPanel, PopUpMenu };

// Is told what happens to a window and answers its questions. A responder too: the last in the window's chain.
class WindowDelegate : public Responder {
public:
    virtual void windowDidBecomeKey(Window&) {}
    virtual void windowDidResignKey(Window&) {}

    // The user wants to close the window. It closes when the answer is true.
    virtual bool windowShouldClose(Window&) { return true; }
    virtual void windowWillClose(Window&) {}

    virtual void windowWillMiniaturize(Window&) {}
    virtual void windowDidDeminiaturize(Window&) {}
    virtual bool windowShouldZoom(Window&) { return true; }

    virtual void windowDidResize(Window&, const Rect& /*previousFrame*/) {}
    virtual void windowDidChangeScale(Window&, double /*previousScale*/) {}
    virtual void windowDidChangeColors(Window&) {} // the desktop's, between light and dark

    virtual void windowDidEnterFullScreen(Window&) {}
    virtual void windowWillExitFullScreen(Window&) {}
    virtual void windowDidExitFullScreen(Window&) {}

    // The editor for a field that is about to be edited; null: the field makes its own.
    virtual std::shared_ptr<FieldEditor> fieldEditorFor(Window&, TextField&) { return nullptr; }
};

// A window of the desktop. Its frame includes the title bar and the menu bar; the content view fills the rest. All of
// it can be set up in any order: a window that is ordered to the front is visible at once for the program, and appears
// on the screen when the loop runs next, so that its parent and modality are known by then.
class Window : public Responder {
public:
    // The rectangle of the content, in points of the screens.
    Window(const Rect& content, unsigned style);
    ~Window() override;

    void setDelegate(std::shared_ptr<WindowDelegate> delegate); // not held
    std::shared_ptr<WindowDelegate> delegate() const { return m_delegate.lock(); }

    void setContentView(std::shared_ptr<View> view);
    View* contentView() const { return m_contentView.get(); }

    unsigned style() const { return m_style; }
    void setStyle(unsigned style);
    void setTitle(const std::string& title);
    const std::string& title() const { return m_title; }
    WindowLevel level() const { return m_level; }
    void setLevel(WindowLevel level);

    // Points of the screens.
    Rect frame() const;
    void setFrame(const Rect& frame);
    Rect contentRect() const;
    Rect contentRectForFrame(const Rect& frame) const;
    Rect frameForContentRect(const Rect& content) const;
    void setMinimumFrameSize(Size size);
    Rect constrainedToScreen(const Rect& frame) const; // the title bar stays reachable
    // The same in pixels of the desktop.
    Rect framePixels() const;
    void setFramePixels(const Rect& frame);
    struct Placement {
        Rect frame;
        Size content;
    };
    Placement unzoomedPixels() const; // what a zoomed window goes back to

    Screen screen() const;
    double scale() const { return m_scale; } // of its screen
    Point toScreen(Point point) const;       // from the content view's points
    Point fromScreen(Point point) const;

    bool isVisible() const { return m_visible; } // also while miniaturised
    bool isOnScreen() const;                     // neither hidden, miniaturised nor covered completely
    void orderFront();
    void orderOut();
    void makeKey();
    void makeKeyAndOrderFront();
    bool isKey() const;
    bool isMain() const;
    virtual bool canBecomeKey() const;
    virtual bool canBecomeMain() const;
    // Whether the window takes input while another one is modal.
    virtual bool worksWhenModal() const { return false; }

    void miniaturize();
    void deminiaturize();
    bool isMiniaturized() const;
    void zoom(); // and back
    bool isZoomed() const;
    void toggleFullScreen(); // done when the delegate hears of it
    bool isFullScreen() const;
    bool inLiveResize() const;

    // As if the user had asked: the delegate may refuse. close() doesn't ask.
    void performClose();
    void close();

    // A child stays in front of its parent. The parent holds it.
    void addChildWindow(std::shared_ptr<Window> window);
    void removeChildWindow(Window& window);
    const std::vector<std::shared_ptr<Window>>& childWindows() const { return m_children; }
    Window* parentWindow() const { return m_parent; }

    // Null makes the window itself the first responder, which commits a text being edited before it returns. False
    // when the present one refuses to resign.
    bool makeFirstResponder(Responder* responder);
    Responder* firstResponder() const;                   // the window itself when there is no other
    void selectNextKeyView(const View* after = nullptr); // null: after the first responder, or the first of all
    void selectPreviousKeyView(const View* before = nullptr);

    virtual bool performKeyEquivalent(const Event& event);
    virtual bool leavesShortcutsToMenu() const { return true; } // those that no view has taken
    Responder* nextResponder() const override;

    void setTransparent(bool transparent); // paints only what its views paint
    void setIgnoresMouseEvents(bool ignores);

    WindowPeer& peer() const { return *m_peer; } // for this folder only
    Point contentOffset() const;                 // below the menu bar

protected:
    Window(const Rect& content, unsigned style, bool auxiliary);

private:
    friend class View;
    friend struct WindowPeer;
    void viewWillLeave(const View& view);
    std::vector<View*> keyViews() const;
    void selectKeyView(const View* from, int step);

    std::unique_ptr<WindowPeer> m_peer;
    std::weak_ptr<WindowDelegate> m_delegate;
    std::shared_ptr<View> m_contentView;
    std::vector<std::shared_ptr<Window>> m_children;
    Window* m_parent = nullptr;
    std::weak_ptr<Responder> m_firstResponder;
    std::string m_title;
    unsigned m_style = 0;
    WindowLevel m_level = WindowLevel::Normal;
    double m_scale = 1;
    bool m_visible = false;
};

// An auxiliary window: has no entry in the task bar, never becomes the main window.
class Panel : public Window {
public:
    Panel(const Rect& content, unsigned style) : Window(content, style, true) {}

    bool canBecomeMain() const override { return false; }
};

} // namespace platform
