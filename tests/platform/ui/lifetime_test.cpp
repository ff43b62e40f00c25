/*
 * Closes a window and lets go of its views and delegate from inside one of their own callbacks,
 * then checks that nothing of it stays alive. A test names one moment; the callbacks report theirs
 * to Owner::at, which acts when the names match. useWindow takes the window through pointer,
 * keyboard, frame and closing steps, so that the moment comes at one of them, and skips the rest
 * once the window is gone.
 */
#include "platform/ui/keyboard.h"
#include "platform/ui/text_field.h"
#include "recorder.h"
#include "support/desktop.h"

#include <functional>
#include <gtest/gtest.h>
#include <set>

namespace {

using namespace platform;

// Lets go of its window and all that belongs to it when the time has come; whoever is calling goes on with nothing.
struct Owner {
    std::shared_ptr<Window> window;
    std::shared_ptr<WindowDelegate> delegate;
    std::string moment;
    // Filled even when the moment is another one or the window is gone; useWindow waits for "full
    // screen" by looking here.
    std::set<std::string> seen;

    void at(const std::string& now)
    {
        seen.insert(now);
        // A null window means that the closing has begun. Moments that it brings about itself,
        // such as "will close", are noted and go no further.
        if (now != moment || !window)
            return;
        // Emptied before anything is called, because the two calls below can lead back into this
        // method. The local pointer keeps the window usable until both are done.
        const std::shared_ptr<Window> closing = std::exchange(window, nullptr);
        closing->setContentView(nullptr);
        closing->close();
        delegate = nullptr;
    }
};

class Suicidal : public View {
public:
    Suicidal(Owner& owner, const Rect& frame) : View(frame), m_owner(owner) {}

    bool acceptsFirstResponder() const override { return true; }
    // The false that comes back leaves the event unhandled, so the caller has to carry on with it
    // after the view may be gone.
    bool mouseDown(const Event&) override { return now("mouse down"); }
    bool mouseDragged(const Event&) override { return now("drag"); }
    bool mouseUp(const Event&) override { return now("mouse up"); }
    bool mouseMoved(const Event&) override { return now("move"); }
    void mouseEntered(const Event&) override { now("enter"); }
    void mouseExited(const Event&) override { now("exit"); }
    bool scrollWheel(const Event&) override { return now("wheel"); }
    bool keyDown(const Event&) override { return now("key down"); }
    bool keyUp(const Event&) override { return now("key up"); }
    bool performKeyEquivalent(const Event&) override { return now("shortcut"); }
    bool cancelOperation() override { return now("cancel"); }
    // now answers false, which would refuse the change of focus. With "|| true" the moment is
    // still reported first and the change goes through.
    bool becomeFirstResponder() override { return now("focus") || true; }
    bool resignFirstResponder() override { return now("focus lost") || true; }
    void frameDidChange() override { now("frame"); }
    void didHide() override { now("hide"); }

private:
    bool now(const char* what)
    {
        // This view may be destroyed when the call returns, so no member is touched after it.
        m_owner.at(what);
        return false;
    }

    Owner& m_owner;
};

class SuicidalField : public TextField {
public:
    SuicidalField(Owner& owner, const Rect& frame) : TextField(frame), m_owner(owner) {}
    void didChangeText() override { m_owner.at("text"); }
    void didEndEditing() override { m_owner.at("edited"); }

private:
    Owner& m_owner;
};

class SuicidalDelegate : public WindowDelegate {
public:
    explicit SuicidalDelegate(Owner& owner) : m_owner(owner) {}
    void windowDidBecomeKey(Window&) override { m_owner.at("key"); }
    void windowDidResignKey(Window&) override { m_owner.at("not key"); }
    void windowDidResize(Window&, const Rect&) override { m_owner.at("resize"); }
    void windowWillMiniaturize(Window&) override { m_owner.at("miniaturize"); }
    void windowDidEnterFullScreen(Window&) override { m_owner.at("full screen"); }
    void windowWillClose(Window&) override { m_owner.at("will close"); }
    bool windowShouldClose(Window&) override
    {
        // The delegate may be gone after this line, so the answer is a constant. It tells the
        // caller to close a window that may already be closed.
        m_owner.at("close");
        return true;
    }

private:
    Owner& m_owner;
};

void useWindow(Owner& owner)
{
    // The order matters, as steps build on each other: the press must come before the drag and the
    // release, and the field needs the focus before it can be typed into or lose it. Opening
    // another window later on takes the keyboard away, for "not key".
    const std::function<void(Window&)> uses[] = {
        [](Window& window) {
            desktop::moveTo(window, {50, 50});
        },
        [](Window& window) {
            desktop::press(window, {50, 50});
        },
        [](Window& window) {
            // The button is still down from the step before, so these 5 units to the right are a
            // drag and not a move.
            desktop::moveTo(window, {55, 50});
        },
        [](Window& window) {
            desktop::release(window, {55, 50});
        },
        [](Window& window) {
            desktop::turnWheel(window, {50, 50}, 1);
        },
        [](Window& window) { desktop::holdKey(window, kKeyReturn); },
        [](Window& window) { desktop::letGoOfKey(window, kKeyReturn); },
        [](Window& window) { desktop::pressKey(window, kKeyEscape); },
        [](Window& window) { desktop::pressKey(window, 1, kCtrl); },
        [](Window& window) {
            // Hits the field, which covers 140 to 161 from top to bottom, and not the view, which
            // ends at 110.
            desktop::click(window, {10, 150});
        },
        [](Window& window) { desktop::type(window, "a"); },
        [](Window& window) { window.makeFirstResponder(nullptr); },
        [](Window& window) {
            // Subview 0 is the Suicidal view, as it was added first. Its size goes from 100 to 90,
            // so the frame really changes.
            window.contentView()->subviews()[0]->setFrame({10, 10, 90, 90});
        },
        [](Window& window) { window.contentView()->subviews()[0]->setHidden(true); },
        [](Window& window) {
            window.setFrame({50, 50, 400, 300});
        },
        [](Window& window) { window.toggleFullScreen(); },
        [&](Window&) { desktop::waitUntil([&] { return owner.seen.contains("full screen"); }); },
        [](Window& window) { window.miniaturize(); },
        [](Window&) { openWindow()->close(); },
        [](Window& window) { desktop::requestClose(window); },
    };
    // Looked up anew for each step, as the one before may have closed the window. The locked
    // pointer lasts for one call, so the loop itself keeps nothing alive between steps.
    for (const auto& use : uses)
        if (const std::weak_ptr<Window> window = owner.window; !window.expired()) {
            const ReleasePool pool; // as for every event
            use(*window.lock());
        }
    // Works off what the steps have left in the queue before the caller checks what is still
    // alive.
    desktop::handleEvents();
}

class Lifetime : public testing::TestWithParam<const char*> {};

TEST_P(Lifetime, WindowMayCloseInItsOwnCallback)
{
    Application::shared();
    Owner owner;
    owner.window = openWindow();
    owner.delegate = std::make_shared<SuicidalDelegate>(owner);
    owner.window->setDelegate(owner.delegate);
    owner.window->contentView()->addSubview(std::make_shared<Suicidal>(owner, Rect{10, 10, 100, 100}));
    owner.window->contentView()->addSubview(std::make_shared<SuicidalField>(owner, Rect{0, 140, 100, 21}));
    // Puts the pointer to the right of both subviews, which end at 110 and 100, so that the first
    // step of useWindow enters the view.
    desktop::moveTo(*owner.window, {200, 20});
    // Set after the window is built, or a callback during the setup could close it before the weak
    // pointers are taken.
    owner.moment = GetParam();

    const std::weak_ptr<Window> window = owner.window;
    const std::weak_ptr<View> view = owner.window->contentView()->subviews()[0];
    useWindow(owner);
    // A window that is still held means that no step brought the moment about, and then the checks
    // below would say nothing about it.
    EXPECT_FALSE(owner.window) << "never came to \"" << GetParam() << "\"";
    EXPECT_TRUE(window.expired());
    EXPECT_TRUE(view.expired());
}

// The names must match the strings in the callbacks letter for letter, or the moment never comes
// and the test fails.
INSTANTIATE_TEST_SUITE_P(Moments, Lifetime,
    testing::Values("mouse down", "drag", "mouse up", "move", "enter", "exit", "wheel", "key down", "key up",
        "shortcut", "cancel", "focus", "focus lost", "frame", "hide", "text", "edited", "not key", "resize",
        "miniaturize", "full screen", "close", "will close"),
    [](const auto& info) {
        std::string name = info.param;
        // GoogleTest takes no spaces in test names, so "mouse down" becomes "mouse_down".
        std::replace(name.begin(), name.end(), ' ', '_');
        return name;
    });

} // namespace
