#pragma once

#include "windows/key.h"

#include <memory>

class LViewBase;
class LWindow;

// Receives the keys of a window, or of one of its views, that no text control takes. Each answers whether it used the
// key.
class LKeyHandler {
public:
    LKeyHandler() = default;
    virtual ~LKeyHandler() { Detach(); }
    LKeyHandler(const LKeyHandler&) = delete;
    LKeyHandler& operator=(const LKeyHandler&) = delete;

    void Attach(LWindow* window);
    void Attach(LViewBase* view);
    void Detach();

    virtual bool OnKeyDown(LKey) { return false; }
    virtual bool OnKeyRepeat(LKey) { return false; }
    virtual bool OnKeyUp(LKey) { return false; }
    // What the key types, when OnKeyDown didn't use it: Latin letters, also with accents, and control characters, such
    // as 13 for Return.
    virtual bool OnChar(char) { return false; }

private:
    std::weak_ptr<LViewBase> m_view;
};
