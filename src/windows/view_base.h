#pragma once

#include "platform/ui/view.h"
#include "windows/key.h"

#include <memory>

class LDragDropHandler;
class LDropTarget;
class LKeyHandler;
class LMouseHandler;
class LWindow;

// The base of every view that the library draws, or whose input it handles itself. Mouse and keys go to the handlers
// that others attach; none of them is owned. What a handler leaves goes on to the views behind.
class LViewBase : public platform::View {
public:
    using platform::View::View;
    ~LViewBase() override;

    LMouseHandler* mouseHandler() const { return m_mouse_handler; }
    void setMouseHandler(LMouseHandler* handler);

    LKeyHandler* keyHandler() const { return m_key_handler; }
    bool setKeyHandler(LKeyHandler* handler); // refused while another one is attached; null detaches

    bool isOpaque() const override { return m_opaque; }
    void setOpaque(bool opaque) { m_opaque = opaque; }

    LDropTarget* dropTarget() const { return m_drop_target; }
    void setDropTarget(LDropTarget* target) { m_drop_target = target; }
    LDragDropHandler* dragDropHandler() const { return m_drag_drop_handler; }
    void setDragDropHandler(LDragDropHandler* handler) { m_drag_drop_handler = handler; }

    // As if the key had been pressed in this view; true when it was used.
    bool handleKeyDown(const platform::Event& event);
    bool handleKeyUp(const platform::Event& event);

    // The view in which a button went down, until it is up. Other views don't hear of the pointer meanwhile.
    static LViewBase* draggedView();

    bool acceptsFirstResponder() const override;
    bool mouseDown(const platform::Event& event) override;
    bool mouseUp(const platform::Event& event) override;
    bool mouseDragged(const platform::Event& event) override;
    bool rightMouseDown(const platform::Event& event) override;
    bool rightMouseUp(const platform::Event& event) override;
    bool rightMouseDragged(const platform::Event& event) override;
    bool otherMouseDragged(const platform::Event& event) override;
    bool mouseMoved(const platform::Event& event) override;
    void mouseEntered(const platform::Event& event) override;
    void mouseExited(const platform::Event& event) override;
    bool scrollWheel(const platform::Event& event) override;
    bool magnify(const platform::Event& event) override;
    bool keyDown(const platform::Event& event) override;
    bool keyUp(const platform::Event& event) override;
    bool flagsChanged(const platform::Event& event) override;
    bool dragEntered(const platform::Drag& drag) override;
    void dragMoved(const platform::Drag& drag) override;
    void dragExited() override;
    bool dropped(const platform::Drag& drag) override;

protected:
    // Who gets the keys; a paint control's view asks the control.
    enum class KeyStroke { Down, Repeat, Up };
    virtual bool takesKeys() const;
    virtual bool sendKey(KeyStroke stroke, LKey key);
    virtual bool sendCharacter(char character);
    virtual bool typesWhileHeld() const { return true; } // a key that repeats types its character again

private:
    LMouseHandler* handler() const;                          // null while the view is disabled
    LDropTarget* targetOf(const platform::Drag& drag) const; // null when this drag isn't for the view's target
    void take();
    bool release(const platform::Event& event, void (LMouseHandler::*up)(const platform::Event&));
    void tellOfPointer(); // the handler, if it has to know by now

    LMouseHandler* m_mouse_handler = nullptr;
    LKeyHandler* m_key_handler = nullptr;
    LDropTarget* m_drop_target = nullptr;
    LDragDropHandler* m_drag_drop_handler = nullptr;
    bool m_mouse_down = false;
    bool m_mouse_in = false;
    bool m_knows_mouse_in = false; // as the handler was told last
    bool m_opaque = false;
};
