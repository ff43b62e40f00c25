/*
 * Passes the mouse, key and drag events of a view on to the handlers set for it. Mouse events
 * depend on two shared things, the capturing handler and the dragged view, which decide who hears
 * of drags, releases and the pointer coming or going. Keys go to the key handler first as strokes
 * and, if those are not taken, as characters, while the shared key state is kept up to date. Drags
 * go to the drop target or else to the drag and drop handler, which gets the paths in a posted
 * call after the drop. Handlers may end views or windows, so weak references and repeated checks
 * are used around such calls.
 */
#include "windows/view_base.h"

#include "foundation/texts/encodings.h"
#include "platform/ui/application.h"
#include "platform/ui/drag.h"
#include "windows/content_view.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/dragging/drag_drop_handler.h"
#include "windows/dragging/drop_target.h"
#include "windows/dragging/promised_files.h"
#include "windows/key_handler.h"
#include "windows/mouse_capture.h"
#include "windows/mouse_handler.h"
#include "windows/window.h"

#include <utility>

using platform::Event;
using platform::View;

namespace {

std::weak_ptr<LViewBase>& DraggedView()
{
    // Allocated and not freed, so it still exists for views that go while the program ends. The
    // weak pointer empties itself when the dragged view is destroyed.
    static auto& view = *new std::weak_ptr<LViewBase>;
    return view;
}

LMouseHandler* CapturingHandler()
{
    return LMouseCapture::sharedMouseCapture().getCapture();
}

// Keys typed in a tool window may be meant for the main window behind it.
bool ParentTakesKeys(const View& view)
{
    const LWindow* const window = LGetOwnerWindow(&view);
    const LWindow* const parent = window ? window->GetParentWindow() : nullptr;
    if (!parent || !parent->IsAlive() || !parent->ContentView()->keyHandler())
        return false;
    const auto& application = platform::Application::shared();
    // The parent must be the main window, and a modal window keeps its keys to itself.
    return parent->ContentView()->window() == application.mainWindow() && view.window() != application.modalWindow();
}

} // namespace

LViewBase::~LViewBase() = default;

LViewBase* LViewBase::draggedView()
{
    return DraggedView().lock().get();
}

// A disabled view keeps its handler but gives none out, so events that ask here pass it by until
// it is enabled again.
LMouseHandler* LViewBase::handler() const
{
    return isEnabled() ? m_mouse_handler : nullptr;
}

void LViewBase::setMouseHandler(LMouseHandler* handler)
{
    if (handler == m_mouse_handler)
        return;
    m_mouse_handler = handler;
    // The new handler starts without a pressed button and without having heard of the pointer; the
    // former one gets no OnMouseLeave.
    m_mouse_down = m_mouse_in = m_knows_mouse_in = false;
    if (!handler || !window() || !window()->isOnScreen())
        return;
    // The handler hears of a pointer that is already here.
    const platform::Point pointer = window()->fromScreen(platform::Application::shared().mouseLocation());
    if (!isHiddenOrHasHiddenAncestor() && visibleRect().contains(fromWindow(pointer)))
        mouseEntered({});
}

// The first handler keeps its place: another one is refused until null has been set, which always
// succeeds.
bool LViewBase::setKeyHandler(LKeyHandler* handler)
{
    if (handler && m_key_handler && handler != m_key_handler)
        return false;
    m_key_handler = handler;
    return true;
}

bool LViewBase::acceptsFirstResponder() const
{
    return m_mouse_handler || m_key_handler || ParentTakesKeys(*this);
}

// The deepest view that wants the mouse keeps it until the button is up; its superviews hear the event too.
void LViewBase::take()
{
    m_mouse_down = true;
    const LViewBase* const before = draggedView();
    // The deepest view gets here first and has m_mouse_down set, so its superviews don't replace
    // it. A remembered view without a pressed button is out of date and is replaced.
    if (!before || !before->m_mouse_down)
        DraggedView() = shared<LViewBase>();
}

bool LViewBase::mouseDown(const Event& event)
{
    if (LMouseHandler* const handler = this->handler()) {
        take();
        handler->HandleMouseDown(event);
    }
    // Asked after the handler ran, since HandleMouseDown may just have begun the capture.
    return CapturingHandler();
}

bool LViewBase::rightMouseDown(const Event& event)
{
    if (LMouseHandler* const handler = this->handler()) {
        take();
        handler->HandleRightMouseDown(event);
    }
    return false;
}

bool LViewBase::mouseUp(const Event& event)
{
    return release(event, &LMouseHandler::HandleMouseUp);
}

bool LViewBase::rightMouseUp(const Event& event)
{
    return release(event, &LMouseHandler::HandleRightMouseUp);
}

bool LViewBase::release(const Event& event, void (LMouseHandler::*up)(const Event&))
{
    // Remembered before the flag changes, because the handler below should hear of the release
    // only if the press was here.
    const bool was_down = m_mouse_down;
    // The other button may still be held.
    const auto& application = platform::Application::shared();
    // With both buttons held and the right one released, the left one keeps the flag and the
    // dragged view, and the drag goes on.
    m_mouse_down = was_down && (application.isMouseButtonDown(platform::MouseButton::Left) ||
                                   application.isMouseButtonDown(platform::MouseButton::Right));
    if (!m_mouse_down && draggedView() == this)
        DraggedView().reset();
    if (LMouseHandler* const capturing = CapturingHandler()) {
        (capturing->*up)(event);
        // Must follow the handler's call, which may have ended the capture: an enter or leave that
        // was held back can be told now.
        tellOfPointer();
        return true;
    }
    if (LMouseHandler* const handler = this->handler(); handler && was_down)
        (handler->*up)(event);
    tellOfPointer();
    return false;
}

bool LViewBase::mouseDragged(const Event& event)
{
    if (LMouseHandler* const capturing = CapturingHandler()) {
        capturing->HandleMouseMove(event);
        return true;
    }
    // A drag that began in another view is not passed on as a movement here.
    if (LMouseHandler* const handler = this->handler(); handler && m_mouse_down)
        handler->HandleMouseMove(event);
    return false;
}

bool LViewBase::rightMouseDragged(const Event& event)
{
    return mouseDragged(event);
}

bool LViewBase::otherMouseDragged(const Event& event)
{
    // Only the left and right buttons set m_mouse_down, so a drag with another one is treated as
    // plain movement.
    return mouseMoved(event);
}

bool LViewBase::mouseMoved(const Event& event)
{
    // Comes first, so that the handler hears OnMouseEnter before the movement, also when the enter
    // had to wait for a drag to end.
    tellOfPointer();
    if (LMouseHandler* const handler = this->handler())
        handler->HandleMouseMove(event);
    return false;
}

void LViewBase::mouseEntered(const Event&)
{
    m_mouse_in = true;
    tellOfPointer();
}

void LViewBase::mouseExited(const Event&)
{
    m_mouse_in = false;
    tellOfPointer();
}

// While a handler has captured the mouse, only that one is told, and during other drags nobody. They are afterwards.
void LViewBase::tellOfPointer()
{
    LMouseHandler* const handler = this->handler();
    const LMouseHandler* const capturing = CapturingHandler();
    const bool must_wait = capturing ? handler != capturing : draggedView() != nullptr;
    // m_mouse_in is where the pointer is, m_knows_mouse_in what the handler last heard. If the
    // pointer leaves and returns during a drag, both are true in the end and nothing is told; if
    // it stays outside, the leave follows after the drag.
    if (!handler || must_wait || m_knows_mouse_in == m_mouse_in)
        return;
    // Set before the call, so that an event arriving from within the handler doesn't tell it
    // twice.
    m_knows_mouse_in = m_mouse_in;
    m_mouse_in ? handler->OnMouseEnter() : handler->OnMouseLeave();
}

bool LViewBase::scrollWheel(const Event& event)
{
    if (LMouseHandler* const handler = this->handler())
        handler->HandleScrollWheel(event);
    return false;
}

bool LViewBase::magnify(const Event& event)
{
    if (LMouseHandler* const handler = this->handler())
        handler->HandleMagnify(event);
    return false;
}

bool LViewBase::keyDown(const Event& event)
{
    return handleKeyDown(event);
}

bool LViewBase::keyUp(const Event& event)
{
    return handleKeyUp(event);
}

bool LViewBase::takesKeys() const
{
    return m_key_handler && isEnabled();
}

bool LViewBase::handleKeyDown(const Event& event)
{
    if (!takesKeys())
        return false;
    // The key handler may close the window; this keeps the view until its members have been read
    // for the last time.
    const auto keep = shared<LViewBase>();
    const LKey key = LKeyFromEvent(event);
    if (sendKey(event.isRepeat ? KeyStroke::Repeat : KeyStroke::Down, key))
        return true;
    // A held key repeats its stroke, but its character only where typesWhileHeld allows it.
    if (event.isRepeat && !typesWhileHeld())
        return false;
    // The event knows better than the layout what was typed: an accent may have come before, or AltGr is held.
    const std::u16string typed = LUTF8ToUTF16(event.text);
    // Just one character up to 255 is passed on: "é" is 233 and goes through, "€" is 8364 and
    // doesn't. The handler is checked again because OnKeyDown may have removed it or disabled the
    // view.
    if ((key.key & platform::kCtrl) || typed.size() != 1 || typed[0] > 255 || !takesKeys())
        return false;
    return sendCharacter(char(typed[0]));
}

bool LViewBase::handleKeyUp(const Event& event)
{
    return takesKeys() && sendKey(KeyStroke::Up, LKeyFromEvent(event));
}

bool LViewBase::sendKey(KeyStroke stroke, LKey key)
{
    // The shared state changes before the handler is called, so that a handler asking for it sees
    // the present key.
    LKey& state = LCurrentKeyState();
    switch (stroke) {
    case KeyStroke::Down:
        state = key;
        return m_key_handler->OnKeyDown(key);
    case KeyStroke::Repeat:
        state = key;
        return m_key_handler->OnKeyRepeat(key);
    case KeyStroke::Up:
        // When C is released with Ctrl held, the state keeps Ctrl and the handler gets C alone.
        // The release of a mere modifier leaves the state to flagsChanged.
        if (key.key & ~kKeyModifiers)
            state.key &= kKeyModifiers;
        key.key &= ~kKeyModifiers;
        return m_key_handler->OnKeyUp(key);
    }
    return false;
}

bool LViewBase::sendCharacter(char character)
{
    return m_key_handler->OnChar(character);
}

// A modifier pressed or released by itself counts as a key.
bool LViewBase::flagsChanged(const Event& event)
{
    if (!m_key_handler || !isEnabled())
        return false;
    LKey& state = LCurrentKeyState();
    const uint32_t before = state.key & kKeyModifiers;
    const uint32_t now = event.modifiers & kKeyModifiers;
    state.key = (state.key & ~kKeyModifiers) | now;
    state.capsLock = event.modifiers & platform::kCapsLock;
    for (const uint32_t modifier : {platform::kCtrl, platform::kShift, platform::kAlt, platform::kLogoKey}) {
        // The bits that differ are the changed modifiers. From Shift to Shift with Ctrl, only Ctrl
        // differs and is now set, so OnKeyDown gets Ctrl. The first change in the order of the
        // list decides the call; Caps Lock is just noted in the state.
        if ((before ^ now) & modifier) {
            LKey key;
            key.key = modifier;
            return now & modifier ? m_key_handler->OnKeyDown(key) : m_key_handler->OnKeyUp(key);
        }
    }
    return false;
}

LDropTarget* LViewBase::targetOf(const platform::Drag& drag) const
{
    // A drag with a source goes to the drop target in any case, one without only if the target
    // accepts files. Null leaves the drag to m_drag_drop_handler.
    return m_drop_target && (drag.source || m_drop_target->AcceptsFiles()) ? m_drop_target : nullptr;
}

bool LViewBase::dragEntered(const platform::Drag& drag)
{
    if (LDropTarget* const target = targetOf(drag))
        return target->DragEntered(drag);
    // Files or promised files are needed here; a drag with nothing but addresses is refused.
    if (!m_drag_drop_handler || (drag.files.empty() && !drag.savePromisedFiles))
        return false;
    m_drag_drop_handler->OnDragOver(drag.location);
    return true;
}

void LViewBase::dragMoved(const platform::Drag& drag)
{
    if (LDropTarget* const target = targetOf(drag))
        target->DragUpdated(drag);
    else if (m_drag_drop_handler)
        m_drag_drop_handler->OnDragOver(drag.location);
}

void LViewBase::dragExited()
{
    // There is no drag to ask targetOf about, so both are told, even if only one had heard of it.
    if (m_drop_target)
        m_drop_target->DragExited();
    if (m_drag_drop_handler)
        m_drag_drop_handler->OnDragLeave();
}

// GNOME's archive manager has promised files, but can't write them for a program that needs an X server.
static void TellThatNothingCame(const std::shared_ptr<platform::Object>& view)
{
    LWindow* const window = LGetOwnerWindow(dynamic_cast<const platform::View*>(view.get()));
    if (!window)
        return;
    LPersonAtWindow person(*window);
    person.Ask({.text = "The source application could not hand over the files. Copy or extract them to the hard drive "
                        "first, and add them from there.",
        .caption = "File ignored"});
}

bool LViewBase::dropped(const platform::Drag& drag)
{
    if (LDropTarget* const target = targetOf(drag))
        return target->PerformDrop(drag);
    if (!m_drag_drop_handler)
        return false;
    // The drop ends the hovering, so the handler can take back its marks before anything else,
    // also when the drop fails.
    m_drag_drop_handler->OnDragLeave();
    // The promise is accepted while the drag is still at hand; the files themselves are received
    // in the posted call.
    const LPromise promise = drag.files.empty() ? LAcceptPromisedFiles(drag) : LPromise();
    if (drag.files.empty() && promise.folder.empty()) {
        if (drag.savePromisedFiles)
            platform::post([weak = weak_from_this()] { TellThatNothingCame(weak.lock()); });
        return false;
    }
    std::vector<std::string> paths = drag.files;
    // With a promise, the paths come from LReceivePromisedFiles instead.
    if (promise.folder.empty())
        paths.insert(paths.end(), drag.addresses.begin(), drag.addresses.end());
    // Posted, so that the drop returns before files are received or the person is asked. True
    // therefore means that the drop was taken, not that OnDrop has run. The weak pointer lets the
    // view go in the meantime.
    platform::post([weak = weak_from_this(), paths = std::move(paths), promise, place = drag.location]() mutable {
        const auto view = std::dynamic_pointer_cast<LViewBase>(weak.lock());
        if (view && !promise.folder.empty())
            LReceivePromisedFiles(view.get(), promise, paths);
        if (LWindow* const window = LGetOwnerWindow(view.get())) {
            LPersonAtWindow person(*window);
            if (!LKeepPassingFiles(person, paths))
                return;
        }
        // The handler is read anew, since it may have been removed while the person was asked, and
        // receiving may have brought no paths.
        if (view && view->m_drag_drop_handler && !paths.empty())
            view->m_drag_drop_handler->OnDrop(paths, place);
    });
    return true;
}
