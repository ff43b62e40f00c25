/*
 * Takes a window from its making through its first showing, modal or modeless, to its end.
 * Creating it joins a native window, a delegate and a content view; InitAndShow then lets the
 * program fill it, places it and shows it, and both RunModal and ShowModeless build on that.
 * EndDialog destroys a window at once, or only marks it while its first show or modal run is still
 * under way. Since the program's own code may close the window or delete the object at many
 * points, guards made beforehand tell whether members may still be used.
 */
#include "windows/window.h"

#include "foundation/system/unattended.h"
#include "platform/ui/application.h"
#include "windows/command_routing.h"
#include "windows/modal_menus.h"
#include "windows/mouse_capture.h"
#include "windows/native_window.h"
#include "windows/paint_control_view.h"
#include "windows/screens.h"
#include "windows/window_delegate.h"
#include "windows/window_guard.h"

#include <algorithm>
#include <utility>

using platform::Application;
using platform::Rect;
using platform::Size;
using platform::View;

namespace {

constexpr unsigned kDialogStyle = platform::kTitled | platform::kClosable;

// The size in the middle of the area, both in points.
Rect Centred(Size size, const Rect& area)
{
    // An area from x 100 that is 1000 wide puts a width of 200 at 100 + 800 / 2 = 500. A size
    // larger than its area begins outside it: 1200 in 1000 from x 0 begins at -100.
    return {area.x + (area.width - size.width) / 2, area.y + (area.height - size.height) / 2, size.width, size.height};
}

} // namespace

void LWindow::CreateNativeWindow(int32_t width, int32_t height, unsigned style, bool panel, View* owner)
{
    const platform::Screen screen = LGetWindowScreen(owner ? owner->window() : nullptr);
    // The measures come in pixels and are raised to at least 1; the native window wants points. On
    // a screen of scale 2, 600 pixels become 300 points.
    const Size size = {std::max(width, 1) / screen.scale, std::max(height, 1) / screen.scale};
    const Rect content = Centred(size, screen.visibleFrame);

    m_panel = panel;
    m_top_level = true;
    if (panel)
        m_native_window = std::make_shared<LNativePanel>(content, style);
    else
        m_native_window = std::make_shared<LNativeWindow>(content, style);
    m_manager = std::make_shared<LWindowDelegate>(m_native_window, this);
    m_native_window->setDelegate(m_manager);

    auto view = std::make_shared<LContentView>();
    view->attachWindow(this);
    view->setRouteView(owner);
    SetContentView(view);
    m_native_window->setContentView(view);
    m_manager->updateCharacterSize();
}

void LWindow::CreateDialogWindow(int32_t width, int32_t height, View* owner)
{
    CreateNativeWindow(width, height, kDialogStyle, false, owner);
}

void LWindow::CreateResizableWindow(int32_t width, int32_t height, View* owner)
{
    CreateNativeWindow(width, height, kDialogStyle | platform::kResizable, false, owner);
}

void LWindow::CreateDialogPanel(int32_t width, int32_t height, View* owner)
{
    CreateNativeWindow(width, height, kDialogStyle, true, owner);
}

// True means that the window outlived its start and the caller may go on using its members. After
// false it has been destroyed or the object may be gone, so the caller must return without
// touching either.
bool LWindow::InitAndShow(ShowAt place, bool show)
{
    const LWindowGuard still_there(*this);
    // Cleared so that the tests below can tell whether the window was placed during its own start.
    // Such a choice wins over the place the caller asked for.
    m_placement = Placement::None;
    // A window that ends itself from here on is only marked; it goes below.
    m_in_first_show = true;
    OnInitDialog();
    if (still_there && !m_closing)
        FitToScreen();
    if (!still_there)
        return false;
    if (!m_closing) {
        PostCommand(kCommandWindowReady);
        if (m_placement == Placement::None && place == ShowAt::CentredOnScreen)
            CenterOnScreen();
        else if (m_placement == Placement::None && place == ShowAt::CentredOnParent)
            CenterOnParent();
        OnUpdate();
        if (!still_there)
            return false;
    }
    // Looked at again, because OnUpdate may have ended the window since the last test.
    if (!m_closing) {
        m_initialised = true;
        m_manager->relayoutControls();
        if (!still_there)
            return false;
    }
    m_in_first_show = false;
    if (m_closing) {
        Destroy();
        return false;
    }
    // When the window itself is first responder, no control has the keyboard yet. A control that
    // was given it during the start keeps it.
    if (m_native_window->firstResponder() == m_native_window.get())
        m_native_window->selectNextKeyView();
    if (!IsVisible())
        Show(show);
    // The first show is over, so an EndDialog from inside Show destroys the window at once; only
    // the guard can tell.
    return bool(still_there);
}

// Centres over the window that the command route leads to, or on the screen when there is none.
// Either way m_placement is set, which keeps InitAndShow from placing the window again.
void LWindow::CenterOnParent()
{
    if (!m_native_window)
        return;
    View* const route = LFindCommandRouteView(ContentView());
    const platform::Window* const parent = route ? route->window() : nullptr;
    if (!parent) {
        CenterOnScreen();
        return;
    }
    if (parent->isMiniaturized())
        LBringViewWindowToFront(route);
    m_placement = Placement::CentredOnParent;
    const Rect area = m_native_window->screen().visibleFrame;
    m_native_window->setFrame(Centred(m_native_window->frame().size(), parent->frame()).movedInto(area));
}

void LWindow::CenterOnScreen()
{
    if (!m_native_window)
        return;
    m_placement = Placement::CentredOnScreen;
    m_native_window->setFrame(Centred(m_native_window->frame().size(), m_native_window->screen().visibleFrame));
}

void LWindow::Show(bool show)
{
    if (IsEmbedded()) {
        if (View* const view = StandingView())
            view->setHidden(!show);
        return;
    }
    if (!m_native_window)
        return;
    if (show) {
        m_native_window->makeKeyAndOrderFront();
        return;
    }
    // Full screen has to be left before hiding. If that is still going on, the delegate keeps the
    // wish and hides the window afterwards.
    if (m_native_window->isFullScreen())
        m_native_window->toggleFullScreen();
    if (m_manager->isWindowTogglingFullScreen())
        m_manager->hideWindowOnExitingFullScreen();
    else
        m_native_window->orderOut();
}

void LWindow::PutOverParent()
{
    LWindow* const parent = GetParentWindow(); // it may have gone while this window was made
    if (!parent)
        return;
    if (!parent->IsActive() || !parent->IsVisible())
        parent->Show(true);
    // Taken from where the parent's view stands, so that a parent shown inside another window
    // leads to that window.
    if (platform::Window* const above = parent->ContentView() ? parent->ContentView()->window() : nullptr)
        above->addChildWindow(m_native_window);
}

// Returns only when the dialog has ended, and true only for kCommandOK; no result at all counts as
// false. The native window must have been created before.
bool LWindow::RunModal(LWindow* parent, ShowAt place)
{
    if (LIsUnattended()) {
        LTellUnattended("A dialog was not shown, because nobody is there to answer it.", m_native_window->title());
        Destroy();
        return false;
    }
    SetParentWindow(parent);
    SetModalPanelLevel();
    const LWindowGuard still_there(*this);
    if (!InitAndShow(place, true))
        return false;

    PutOverParent();
    m_manager->setCloseWindowByEsc(true);
    m_modal = true;
    LDisableMenusForModal();
    // The program's code runs inside this call and may delete the object. The result is therefore
    // kept in a local, and the menus are enabled again whether or not the window is still there.
    const std::optional<int> result = Application::shared().runModal(*m_native_window);
    LEnableMenusAfterModal();

    if (still_there) {
        m_modal = false;
        if (platform::Window* const above = m_native_window->parentWindow())
            above->removeChildWindow(*m_native_window);
        Destroy();
    }
    return result == kCommandOK;
}

bool LWindow::ShowModeless(LWindow* parent, ShowAt place, bool show)
{
    SetParentWindow(parent);
    if (m_panel)
        m_native_window->setLevel(platform::WindowLevel::Floating);
    if (!InitAndShow(place, show))
        return false;
    // It has to stay in front of a modal dialog that it belongs to.
    const LWindow* const above = GetParentWindow();
    if (above && above->GetNativeWindow() && above->GetNativeWindow()->level() == platform::WindowLevel::ModalPanel)
        above->GetNativeWindow()->addChildWindow(m_native_window);
    m_manager->setCloseWindowByEsc(true);
    return true;
}

// Chooses between ending now and ending later. A page in a modal dialog stops the dialog's run,
// while a page in a modeless window that is already shown destroys just itself.
void LWindow::EndDialog(int32_t result)
{
    if (!ContentView())
        return;
    // A page shown inside a dialog ends that dialog.
    LWindow* host = IsTopLevel() ? this : GetTopLevelWindow();
    if (!host || !(host->m_modal || host->m_in_first_show))
        host = this;
    // Remembers an earlier call, so that the modal run is stopped once and the first result
    // stands.
    const bool was_closing = std::exchange(host->m_closing, true);
    m_closing = true;
    // During the first show neither branch runs: InitAndShow sees the mark and destroys the
    // window. The result is lost then, and RunModal answers false even for kCommandOK.
    if (!host->m_modal && !host->m_in_first_show) {
        Destroy();
    } else if (host->m_modal && !was_closing) {
        // RunModal destroys the window once the runs inside its own have ended.
        Application::shared().stopModal(*host->m_native_window, result);
    }
}

void LWindow::Destroy()
{
    m_initialised = false;
    if (!ContentView() || m_destroying)
        return;
    // Stops a second Destroy that CommitText or OnDestroy may lead to. The guard is still needed,
    // since the object itself can go during those calls.
    m_destroying = true;
    const LWindowGuard still_there(*this);
    CommitText();
    if (still_there)
        OnDestroy();
    if (!still_there)
        return;
    DeleteChildren();
    const LWindow* const parent = GetParentWindow();
    // Holds the parent's view, not the parent: after TearDown neither window may exist, but the
    // view can still be asked whether it has one.
    const auto parent_view = parent ? parent->ContentView()->shared<LContentView>() : nullptr;
    TearDown();
    // A parent that was disabled while this window was open takes input again.
    if (LGetWindowOfView(parent_view.get()))
        LSetViewWindowEnabled(parent_view.get(), true);
}

// Lets go of everything on the desktop's side. The object can be created again, or may be deleted as soon as another
// window hears that it has the keyboard now: this doesn't use it after the native window has begun to close.
void LWindow::TearDown()
{
    const auto view = m_view;
    if (!view)
        return;
    if (HoldsMouseCapture())
        LMouseCapture::sharedMouseCapture().releaseCapture();
    // From here on each LWindowGuard made for this window answers false.
    view->attachWindow(nullptr);
    const auto standing = StandingView()->shared<View>();
    // Moved into locals, so that code called from below finds the members empty while the native
    // window and delegate live on until the end.
    const auto native = std::exchange(m_native_window, nullptr);
    const auto manager = std::exchange(m_manager, nullptr);
    SetContentView(nullptr);
    if (!m_top_level && manager)
        manager->removeEmbeddedWindow(this);
    m_closing = m_initialised = m_modal = m_destroying = m_in_first_show = false;

    view->notify(LWindowNotice::Destroyed);
    LDetachPaintControls(*view);
    view->setObject(LVolumeWatcherKey, nullptr);
    // Without a native window of its own this was shown inside another, and taking its view out is
    // all that remains.
    if (!native) {
        standing->removeFromSuperview();
        return;
    }
    // Between two panels the keyboard goes back to the parent before the close, unless the closing
    // one is of the kind that closes on losing it.
    auto* const parent = dynamic_cast<LNativePanel*>(native->parentWindow());
    const auto* const panel = dynamic_cast<LNativePanel*>(native.get());
    if (parent && panel && !panel->isAutoCloseOnFocusLost())
        parent->makeKey();
    manager->closeWindow();
}
