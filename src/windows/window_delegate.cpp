/*
 * Stands between a native window and its LWindow: desktop events come in here and go on as calls
 * to the window, notices to its content view and work for its LResizable. A handler may end the
 * window, so m_window is tested again after many of these calls. In full screen a close has to
 * wait: m_after_full_screen holds what was asked for, and finishFullScreen does it once the exit
 * is over.
 */
#include "windows/window_delegate.h"

#include "platform/graphics/text_layout.h"
#include "platform/ui/text_field.h"
#include "windows/command_routing.h"
#include "windows/field_editor.h"
#include "windows/mouse_capture.h"
#include "windows/resizable.h"
#include "windows/window_guard.h"

#include <algorithm>
#include <cmath>
#include <utility>

using platform::Application;
using platform::Rect;
using platform::Window;

namespace {

// The dialogs' unit of height doesn't follow the font, so that they look the same on every desktop.
constexpr float kCharacterHeight = 17;

// In whole points: the width of all 62 characters in one line, divided by 62 and rounded. A line
// of 440 points gives 7.1, so 7.
float AverageCharacterWidth()
{
    constexpr std::string_view kCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
    const double width = platform::measureText(kCharacters, platform::Font()).width;
    return float(std::round(width / double(kCharacters.size())));
}

} // namespace

class LWindowDelegate::ActivationCommands : public platform::ApplicationObserver {
public:
    explicit ActivationCommands(const LWindowDelegate& manager) : m_manager(manager) {}

    int32_t activated = 0;
    int32_t deactivated = 0;

    void applicationDidBecomeActive() override { send(activated); }
    void applicationDidResignActive() override { send(deactivated); }

private:
    void send(int32_t command)
    {
        // Zero stands for no command. The window is asked for at each send, so a manager without
        // one drops the command.
        if (command && m_manager.ownerWindow())
            m_manager.ownerWindow()->SendCommand(command);
    }

    const LWindowDelegate& m_manager;
};

LWindowDelegate::LWindowDelegate(std::shared_ptr<Window> native, LWindow* window)
    : m_native(std::move(native)), m_window(window), m_activation_commands(std::make_shared<ActivationCommands>(*this))
{
    Application::shared().addObserver(m_activation_commands);
}

void LWindowDelegate::handleAppActivation(int32_t command)
{
    m_activation_commands->activated = command;
}

void LWindowDelegate::handleAppDeactivation(int32_t command)
{
    m_activation_commands->deactivated = command;
}

void LWindowDelegate::addEmbeddedWindow(LWindow* window)
{
    m_embedded.push_back(window);
}

void LWindowDelegate::removeEmbeddedWindow(LWindow* window)
{
    std::erase(m_embedded, window);
}

void LWindowDelegate::relayoutControls()
{
    if (m_resizable)
        m_resizable->FitWindowToScreen();
}

void LWindowDelegate::updateCharacterSize()
{
    if (!m_window)
        return;
    // With an average width of 7 points and a scale of 2 the size becomes 14 by 34 pixels, 7 by 17
    // points. Embedded windows get the same values, as they share the native window and its scale.
    const float width = AverageCharacterWidth();
    const float scale = float(m_native->scale());
    const LCharacterSize size = {width * scale, kCharacterHeight * scale, width, kCharacterHeight};
    m_window->SetCharacterSize(size);
    for (LWindow* const embedded : m_embedded)
        embedded->SetCharacterSize(size);
}

void LWindowDelegate::closeWindow()
{
    // Cleared before the native window is touched, so that events set off by the steps below find
    // neither a window nor an LResizable to call.
    m_window = nullptr;
    m_resizable = nullptr;
    const auto children = m_native->childWindows();
    for (const std::shared_ptr<Window>& child : children)
        m_native->removeChildWindow(*child);

    if (m_leaving_full_screen || m_native->isFullScreen()) {
        // The manager holds a reference to itself here, because it must outlast its window until
        // finishFullScreen has closed the native one and lets go of the reference.
        m_until_closed = shared<LWindowDelegate>();
        leaveFullScreenToClose();
    } else {
        m_native->setContentView(nullptr);
        m_native->close();
    }
}

void LWindowDelegate::leaveFullScreenToClose()
{
    m_after_full_screen.close = true;
    // While an exit is already under way the request is only noted; another toggle would ask for a
    // second change.
    if (!m_leaving_full_screen)
        m_native->toggleFullScreen();
}

// Escape, when neither a key handler nor a button took it.
bool LWindowDelegate::cancelOperation()
{
    if (!m_close_by_escape || !m_window)
        return false;
    m_window->SendCommand(kCommandCancel);
    return true;
}

void LWindowDelegate::windowDidBecomeKey(Window&)
{
    if (!m_window)
        return;
    m_window->HideBubbleTip();
    if (m_window->IsInitialised()) {
        // OnUpdate may close the window, which sets m_window to null; hence the new test before
        // each further call.
        m_window->OnUpdate();
        if (m_window)
            m_window->Redraw();
    }
    if (m_window)
        m_window->OnActivate();
}

void LWindowDelegate::windowDidResignKey(Window& native)
{
    if (m_window)
        m_window->ContentView()->notify(LWindowNotice::ResignedKey);
    if (m_window) {
        if (!native.isMiniaturized()) {
            m_window->OnUpdate();
            if (m_window)
                m_window->Redraw();
        }
        if (m_window)
            m_window->OnDeactivate();
    }
    // Done even when the window is gone, so that no capture outlives the loss of the keyboard.
    LMouseCapture::sharedMouseCapture().takeCaptureAway();
}

// The window ends and destroys itself; the desktop never does it.
bool LWindowDelegate::windowShouldClose(Window& native)
{
    // After closeWindow nothing is left to ask, so the native window may go. A window that still
    // exists but is not alive gets false.
    if (!m_window)
        return true;
    if (!m_window->IsAlive())
        return false;
    native.makeKeyAndOrderFront();
    // Tested on both sides of OnCancel: bringing the window to the front can run other handlers,
    // and OnCancel itself may end the window. False from OnCancel keeps it open.
    if (!m_window || !m_window->OnCancel() || !m_window)
        return false;
    if (native.isFullScreen())
        leaveFullScreenToClose();
    else
        m_window->Close();
    return false;
}

void LWindowDelegate::windowWillMiniaturize(Window& native)
{
    if (!m_window)
        return;
    m_window->HideBubbleTip();
    m_window->ContentView()->notify(LWindowNotice::WillMiniaturize);
    if (m_window)
        m_window->OnMinimize();
    if (m_resizable)
        m_resizable->WindowWillMiniaturize(native);
}

void LWindowDelegate::windowDidDeminiaturize(Window&)
{
    if (m_window)
        m_window->ContentView()->notify(LWindowNotice::DidDeminiaturize);
    if (m_window)
        m_window->OnRestore();
}

bool LWindowDelegate::windowShouldZoom(Window& native)
{
    return !m_resizable || m_resizable->WindowShouldZoom(native);
}

void LWindowDelegate::windowDidResize(Window& native, const Rect& previous_frame)
{
    // The notice goes out only while the size is being dragged; the LResizable hears of every
    // change.
    if (m_window && native.inLiveResize())
        m_window->ContentView()->notify(LWindowNotice::Resizing);
    if (m_resizable)
        m_resizable->WindowDidResize(native, previous_frame);
}

void LWindowDelegate::windowDidChangeScale(Window& native, double previous_scale)
{
    if (!m_window || native.scale() == previous_scale)
        return;
    // The character size comes first, since layouts are measured in it and would otherwise use the
    // old scale.
    updateCharacterSize();
    relayoutControls();
    if (m_window)
        m_window->Redraw();
}

void LWindowDelegate::windowDidChangeColors(Window&)
{
    if (m_window)
        m_window->OnDesktopColorsChanged();
}

void LWindowDelegate::windowDidEnterFullScreen(Window&)
{
    relayoutControls();
}

void LWindowDelegate::windowWillExitFullScreen(Window&)
{
    // Stays set until the exit is done, so that a close in between waits, whatever isFullScreen
    // answers by then.
    m_leaving_full_screen = true;
}

void LWindowDelegate::windowDidExitFullScreen(Window&)
{
    m_leaving_full_screen = false;
    // Posted, so that the work starts after this event has been handled. The captured reference
    // keeps the manager alive until then.
    platform::post([self = shared<LWindowDelegate>()] { self->finishFullScreen(); });
}

// One of the things asked for; the others wait for the next time.
void LWindowDelegate::finishFullScreen()
{
    // Each exchange takes a request out as it reads it, in the order close, hide, size, redraw. If
    // both hide and a size are waiting, this exit hides the window and the size stays for the next
    // one.
    if (std::exchange(m_after_full_screen.close, false)) {
        if (m_window) {
            if (m_window->IsAlive())
                m_window->Close();
        } else {
            // The second half of closeWindow, which had already cleared m_window and left the
            // native window open.
            m_native->setContentView(nullptr);
            m_native->close();
            m_until_closed.reset();
        }
    } else if (std::exchange(m_after_full_screen.hide, false)) {
        m_native->orderOut();
    } else if (const auto size = std::exchange(m_after_full_screen.size, std::nullopt); size && m_window) {
        m_window->SetWindowSize(size->width, size->height);
    } else if (std::exchange(m_after_full_screen.redraw, false) && m_window) {
        m_window->Redraw();
    } else {
        relayoutControls(); // the size may be the one of before
    }
}

std::shared_ptr<platform::FieldEditor> LWindowDelegate::fieldEditorFor(Window&, platform::TextField& field)
{
    // Each field keeps its own, and with it what can be undone there.
    static const platform::Key kEditor;
    // The static key is the same for all calls, so a later request for this field finds the editor
    // stored by the first.
    auto editor = field.object<LFieldEditor>(kEditor);
    if (!editor) {
        editor = std::make_shared<LFieldEditor>();
        field.setObject(kEditor, editor);
    }
    return editor;
}
