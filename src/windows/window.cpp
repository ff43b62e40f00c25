/*
 * Carries out a window's commands and passes its smaller requests on to the native window or the
 * content view, doing little or nothing where these are missing. OnCommand is the centre: it asks
 * the overridable handlers, ends the dialog if they agree and then refreshes the controls. Since a
 * handler may delete the object, a guard made beforehand is asked before members are used again.
 * Own and DeleteChildren keep a queue of objects that the destructor empties before it tears the
 * window down.
 */
#include "windows/window.h"

#include "foundation/settings/settings.h"
#include "platform/ui/application.h"
#include "windows/command_routing.h"
#include "windows/event_pump.h"
#include "windows/help.h"
#include "windows/mouse_capture.h"
#include "windows/native_window.h"
#include "windows/screens.h"
#include "windows/window_delegate.h"
#include "windows/window_guard.h"

using platform::View;

LWindow::LWindow() = default;

LWindow::~LWindow()
{
    ForgetPowerNotifications();
    DeleteChildren();
    TearDown();
}

// The keyboard would be nowhere after a refusal that names no place.
static void GoBackTo(View& place)
{
    // The native window is its own first responder when no view has the focus. If a handler has
    // put the focus on some control, it stays there.
    platform::Window* const window = place.window();
    if (window && window->firstResponder() == window)
        window->makeFirstResponder(&place);
}

void LWindow::OnCommand(int32_t command, int32_t)
{
    if (command == kCommandHelp) {
        OnHelp();
        return;
    }
    // Made before any handler runs, because afterwards the object itself may be gone. Help has
    // returned above, so OnUpdate doesn't follow it.
    const LWindowGuard still_there(*this);
    switch (command) {
    case kCommandCancel:
        if (OnCancel() && still_there)
            EndDialog(kCommandCancel);
        break;
    case kCommandOK: {
        // Has to be read before CommitText, which takes the focus away. The weak pointer allows
        // for a handler that destroys the view.
        View* const focused = LGetKeyWindowFocusView();
        const std::weak_ptr<View> place = focused ? focused->shared<View>() : nullptr;
        CommitText();
        // The text is committed by now, so CheckNumbers and OnOK see what was typed last.
        // still_there comes again after OnOK, before EndDialog touches the object.
        if (still_there && CheckNumbers() && OnOK() && still_there)
            EndDialog(kCommandOK);
        else if (const auto view = place.lock(); view && still_there)
            GoBackTo(*view);
        break;
    }
    case kCommandWindowReady:
        OnWindowReady();
        break;
    default:
        break;
    }
    if (still_there && IsVisible())
        OnUpdate();
}

void LWindow::CommitText()
{
    // Taking the focus from the field makes it finish its editing.
    if (platform::Window* const native = ContentView() ? ContentView()->window() : nullptr)
        native->makeFirstResponder(nullptr);
}

void LWindow::OnHelp()
{
    ShowHelpPage(ContentView(), "index");
}

void LWindow::Close()
{
    // Goes straight to EndDialog, without the question to OnCancel that kCommandCancel brings in
    // OnCommand.
    EndDialog(kCommandCancel);
}

void LWindow::SaveWindowState(const std::string& section)
{
    if (!ContentView())
        return;
    // The position is that of the whole frame, the size that of the content without the status
    // bar: a content 620 high with a bar of 20 is stored as 600. RestorePlacement adds both parts
    // again.
    LPixelPoint position = GetPosition();
    LPixelSize size = GetPlacementSize();
    const platform::Window* const native = GetNativeWindow();
    const bool is_zoomed = native && (native->style() & platform::kResizable) && native->isZoomed();
    // A zoomed window stores the frame it would return to; otherwise its normal size would be lost
    // at the next start.
    if (is_zoomed) {
        const auto [frame, content] = native->unzoomedPixels();
        position = {int32_t(frame.x), int32_t(frame.y)};
        size = {int32_t(content.width), int32_t(content.height) - LGetStatusBarHeight(*this)};
    }
    LSettings::SetStrings(section,
        {{"Maximized", is_zoomed ? "1" : "0"}, {"X", std::to_string(position.x)}, {"Y", std::to_string(position.y)},
            {"Width", std::to_string(size.width)}, {"Height", std::to_string(size.height)}});
}

void LWindow::SetParentWindow(LWindow* parent)
{
    if (ContentView())
        ContentView()->setParentWindow(parent);
}

LWindow* LWindow::GetParentWindow() const
{
    return ContentView() ? ContentView()->parentWindow() : nullptr;
}

void LWindow::SendCommand(int32_t command)
{
    LSendCommandToView(ContentView(), command, 0);
}

void LWindow::PostCommand(int32_t command)
{
    // Address gives a weak pointer under a lock, which is what lets other threads call this;
    // SendCommand reads the content view directly.
    LPostCommandToView(Address(), command, 0);
}

void LWindow::PostCommandToParent(int32_t command)
{
    LPostCommandToView(LFindCommandRouteView(ContentView()), command, 0);
}

bool LWindow::WaitWhileOpen(uint32_t milliseconds)
{
    // The guard is asked before IsAlive, here and in the condition, since events handled meanwhile
    // may delete the object.
    const LWindowGuard still_there(*this);
    LRunLoopWaitUntil([&] { return !still_there || !IsAlive(); }, milliseconds);
    return still_there && IsAlive();
}

void LWindow::Own(std::shared_ptr<void> object)
{
    m_children.push_back(std::move(object));
}

void LWindow::DeleteChildren()
{
    // Each object is taken out of the queue before it is destroyed at the end of the round, so its
    // destructor finds m_children in order and may even call Own; what it adds is deleted too.
    while (!m_children.empty()) {
        const std::shared_ptr<void> going = std::move(m_children.front());
        m_children.pop_front();
    }
}

void LWindow::SetTitle(std::string_view title)
{
    if (GetNativeWindow() && (GetNativeWindow()->style() & platform::kTitled))
        GetNativeWindow()->setTitle(std::string(title));
}

void LWindow::SetClosable(bool closable)
{
    if (!GetNativeWindow())
        return;
    // The bit is cleared first and set again if wanted; the other style bits stay.
    const unsigned style = GetNativeWindow()->style() & ~platform::kClosable;
    GetNativeWindow()->setStyle(closable ? style | platform::kClosable : style);
}

void LWindow::SetNormalLevel()
{
    if (GetNativeWindow())
        GetNativeWindow()->setLevel(platform::WindowLevel::Normal);
}

void LWindow::SetModalPanelLevel()
{
    if (GetNativeWindow())
        GetNativeWindow()->setLevel(platform::WindowLevel::ModalPanel);
}

bool LWindow::IsFullScreen() const
{
    return GetNativeWindow() && GetNativeWindow()->isFullScreen();
}

bool LWindow::IsActive() const
{
    // An embedded window is active while its view is enabled. One of its own must be enabled and
    // have the keyboard; while the application is in the background, having no child windows is
    // enough.
    if (IsEmbedded())
        return !StandingView() || StandingView()->isEnabled();
    const platform::Window* const native = GetNativeWindow();
    if (!native || !LIsNativeWindowEnabled(native))
        return false;
    return platform::Application::shared().isActive() ? native->isKey() : native->childWindows().empty();
}

void LWindow::NotifyApplicationHidden()
{
    HideBubbleTip();
    OnMinimize();
}

void LWindow::NotifyApplicationUnhidden()
{
    OnRestore();
}

bool LWindow::HoldsMouseCapture() const
{
    const LMouseHandler* const holder = LMouseCapture::sharedMouseCapture().getCapture();
    return holder && ContentView() && ContentView()->mouseHandler() == holder;
}

void LBringViewWindowToFront(View* view)
{
    platform::Window* const native = view ? view->window() : nullptr;
    if (!native)
        return;
    // A panel that isn't topmost keeps its level. The flag has to be read here, before it is
    // cleared below.
    auto* const panel = dynamic_cast<LNativePanel*>(native);
    if (!panel || panel->isTopMost())
        native->setLevel(platform::WindowLevel::Normal);
    if (panel)
        panel->setIsTopMost(false);
    native->makeKeyAndOrderFront();
}

bool LIsViewWindowOnScreen(const View* view)
{
    const platform::Window* const native = view ? view->window() : nullptr;
    // The native window answers for its own content view; for a view further inside, plain
    // visibility has to do.
    if (native && native->contentView() == view)
        return native->isOnScreen();
    return LIsViewWindowVisible(view);
}

std::string LGetViewWindowTitle(const View* view)
{
    return LGetWindowOfView(view) && view->window() ? view->window()->title() : std::string();
}

void LSetViewWindowEnabled(View* view, bool enabled)
{
    LSetNativeWindowEnabled(view ? view->window() : nullptr, enabled);
}
