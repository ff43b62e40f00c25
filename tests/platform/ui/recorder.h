/*
 * Gives the tests a view that logs the events it gets, and a function that opens a window to put
 * it in. The handlers pass through note, which writes the line and answers with handles, so one
 * flag decides whether an event ends here or goes on to the next view.
 */
#pragma once

#include "platform/ui/application.h"

#include <string>
#include <utility>
#include <vector>

// Writes down what happens to it, as "name what".
class Recorder : public platform::View {
public:
    using Log = std::vector<std::string>;

    // The log is kept by reference and must outlive the view. Several recorders may share one,
    // which shows the order between them.
    Recorder(std::string name, Log& log, const platform::Rect& frame = {})
        : View(frame), m_name(std::move(name)), m_log(log)
    {
    }

    // With false an event is still written down, but reported as not handled.
    bool handles = true;
    bool takesKeys = false;

    bool mouseDown(const platform::Event& event) override { return note("down", event.clickCount); }
    bool mouseUp(const platform::Event&) override { return note("up"); }
    bool mouseDragged(const platform::Event&) override { return note("drag"); }
    bool rightMouseDown(const platform::Event&) override { return note("right down"); }
    bool rightMouseUp(const platform::Event&) override { return note("right up"); }
    bool scrollWheel(const platform::Event&) override { return note("wheel"); }
    void mouseEntered(const platform::Event&) override { note("enter"); }
    void mouseExited(const platform::Event&) override { note("exit"); }
    bool keyDown(const platform::Event& event) override { return note("key", event.keyCode); }
    bool cancelOperation() override { return note("cancel"); }
    bool performKeyEquivalent(const platform::Event& event) override
    {
        // Unless it takes shortcuts the view behaves like a plain one here and writes nothing.
        return takesShortcuts ? note("shortcut", event.keyCode) : View::performKeyEquivalent(event);
    }
    bool acceptsFirstResponder() const override { return takesKeys; }
    bool canBecomeKeyView() const override { return takesKeys; }

    bool takesShortcuts = false;

private:
    // A number of 0 is left out: a first click gives "inner down 1", a release just "inner up". A
    // key code of 0 therefore gives "key" alone.
    bool note(const std::string& what, int number = 0)
    {
        m_log.push_back(m_name + " " + what + (number ? " " + std::to_string(number) : ""));
        return handles;
    }

    std::string m_name;
    Log& m_log;
};

// A window of 300 x 200 points with an empty content view, in front and with the keyboard.
inline std::shared_ptr<platform::Window> openWindow(
    std::shared_ptr<platform::View> content = nullptr, const platform::Rect& place = {100, 100, 300, 200})
{
    // The application has to exist before the first window is made.
    platform::Application::shared();
    auto window = std::make_shared<platform::Window>(
        place, platform::kTitled | platform::kClosable | platform::kMiniaturizable | platform::kResizable);
    window->setContentView(content ? content : std::make_shared<platform::View>());
    window->makeKeyAndOrderFront();
    return window;
}
