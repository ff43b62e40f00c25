#pragma once

#include "platform/ui/event.h"
#include "platform/ui/object.h"

namespace platform {

// Whatever can receive events: views, windows and field editors. An event goes to one responder first and then up the
// chain (a view's superviews, the window, the window's delegate) until one returns true.
class Responder : public Object {
public:
    virtual Responder* nextResponder() const { return nullptr; }

    virtual bool mouseDown(const Event&) { return false; }
    virtual bool mouseUp(const Event&) { return false; }
    virtual bool mouseDragged(const Event&) { return false; }
    virtual bool rightMouseDown(const Event&) { return false; }
    virtual bool rightMouseUp(const Event&) { return false; }
    virtual bool rightMouseDragged(const Event&) { return false; }
    virtual bool otherMouseDown(const Event&) { return false; }
    virtual bool otherMouseUp(const Event&) { return false; }
    virtual bool otherMouseDragged(const Event&) { return false; }
    virtual bool mouseMoved(const Event&) { return false; }
    virtual bool scrollWheel(const Event&) { return false; }
    virtual bool magnify(const Event&) { return false; }

    virtual bool keyDown(const Event&) { return false; }
    virtual bool keyUp(const Event&) { return false; }
    virtual bool flagsChanged(const Event&) { return false; }

    // Escape, when nobody took the key itself.
    virtual bool cancelOperation() { return false; }

    // The first responder is where a window sends its keys. Returning false refuses the change.
    virtual bool acceptsFirstResponder() const { return false; }
    virtual bool becomeFirstResponder() { return true; }
    virtual bool resignFirstResponder() { return true; }
    // Who takes the keys in its place: a text field leaves them to its editor.
    virtual std::shared_ptr<Responder> keyTarget() { return shared<Responder>(); }
};

} // namespace platform
