/*
 * Puts a dialog inside another window, directly or as the document of a scroll view. Attaching
 * links the views, the parent and the manager; initialising then sets the frame, lets the derived
 * class fill the dialog, and lays it out. From there on each change of the frame leads to
 * Relayout, which fits the layout to the visible part and enlarges the content where the layout
 * needs more. The object can be attached again after its host has gone.
 */
#include "windows/dialogs/embedded_window.h"

#include "windows/content_view.h"
#include "windows/window_delegate.h"
#include "windows/window_guard.h"

#include <algorithm>

LEmbeddedWindow::LEmbeddedWindow(bool horizontal_scroller, bool vertical_scroller)
{
    // The base gets the pointer even if no scroller is wanted; the two flags decide whether the
    // scroller is ever attached.
    m_scroll_view = &m_scroller;
    m_horizontal_scroller = horizontal_scroller;
    m_vertical_scroller = vertical_scroller;
}

// False when it stands in a window already, or the host has none.
bool LEmbeddedWindow::AttachToParent(LWindow& host)
{
    if (IsAlive() || !host.ContentView())
        return false;
    const auto view = std::make_shared<LContentView>();
    if (HasScroller()) {
        const auto frame = std::make_shared<LNativeScrollView>(
            platform::Rect(), kNoCommand, m_horizontal_scroller, m_vertical_scroller);
        frame->setDocumentView(view);
        host.ContentView()->addSubview(frame);
        m_scroller.Detach(); // from an earlier host
        // The scroller gets plain pointers; the host's view tree holds the native view, and that
        // one holds the document.
        m_scroller.Adopt(&host, frame.get(), view.get());
    } else {
        host.ContentView()->addSubview(view);
    }
    view->attachWindow(this);
    SetContentView(view);
    m_closing = m_initialised = false; // it may have ended with an earlier host
    SetParentWindow(&host);
    SetCharacterSize(host.CharacterSize());
    if (host.Manager()) {
        m_manager = host.Manager()->shared<LWindowDelegate>();
        m_manager->addEmbeddedWindow(this);
    }
    PostCommand(kCommandWindowReady);
    return true;
}

void LEmbeddedWindow::Initialise(LPixelSize size)
{
    // OnInitDialog may end this window, and so may the layout after it. The guard is asked after
    // both, before the object is used again.
    const LWindowGuard still_there(*this);
    SetRect(0, 0, size.width, size.height);
    OnInitDialog();
    if (!still_there)
        return;
    // The first SetRect gives OnInitDialog a frame to work with, but Relayout does nothing until
    // this flag is set. The second one therefore does the first real layout.
    m_initialised = true;
    SetRect(0, 0, size.width, size.height);
    if (still_there)
        OnUpdate();
}

void LEmbeddedWindow::Create(LWindow& host, int32_t width, int32_t height)
{
    if (AttachToParent(host))
        Initialise({width, height});
}

void LEmbeddedWindow::CreateFromGenData(LWindow& host, const LDialogGenData& description)
{
    if (!AttachToParent(host))
        return;
    // Runs before SizeFor, so that rows which the creator adds to the layout count in the size.
    if (description.createControls)
        description.createControls(*this, 0, 0, false);
    const LPixelSize size = SizeFor(description);
    if (HasScroller())
        SetContentSize(size.width, size.height);
    Initialise(size);
}

void LEmbeddedWindow::SetRect(int32_t x, int32_t y, int32_t width, int32_t height)
{
    LWindow* const host = GetParentWindow();
    if (!host)
        return;
    if (HasScroller())
        m_scroller.SetRect(x, y, width, height);
    else
        host->SetViewFrame(ContentView(), x, y, width, height);
    Relayout();
}

void LEmbeddedWindow::SetContentSize(int32_t width, int32_t height)
{
    const LWindow* const host = GetParentWindow();
    if (!host)
        return;
    const LPixelSize available = host->GetClientSize();
    // Each 0 is replaced by itself: 0 by 500 in a host of 800 by 600 becomes 800 by 500. Without a
    // scroller the view takes points, so at scale 2 its frame becomes 400 by 250.
    width = width ? width : available.width;
    height = height ? height : available.height;
    const double scale = GetScaleFactor();
    if (HasScroller())
        m_scroller.SetContentSize(width, height);
    else
        ContentView()->setFrameSize({width / scale, height / scale});
}

LPixelSize LEmbeddedWindow::GetContentSize() const
{
    return HasScroller() ? m_scroller.ContentSize() : GetClientSize();
}

LPixelSize LEmbeddedWindow::GetVisibleSize() const
{
    return HasScroller() ? m_scroller.VisibleSize() : GetClientSize();
}

int32_t LEmbeddedWindow::GetClientWidth() const
{
    return HasScroller() ? m_scroller.GetRect().Width() : GetClientSize().width;
}

int32_t LEmbeddedWindow::GetClientHeight() const
{
    return HasScroller() ? m_scroller.GetRect().Height() : GetClientSize().height;
}

void LEmbeddedWindow::Relayout()
{
    const LPixelSize visible = GetVisibleSize();
    if (!IsInitialised() || visible == LPixelSize())
        return;
    LayoutControls(0, 0, visible.width, visible.height);
    // A scroller that has come or gone leaves other room.
    const LPixelSize now = GetVisibleSize();
    // One more pass and no loop, so a scroller that comes and goes can't keep this running. If a
    // tall layout brings a scroller 15 wide into 600 by 400, the second pass gets 585 by 400.
    if (HasScroller() && now != visible)
        LayoutControls(0, 0, now.width, now.height);
}

void LEmbeddedWindow::LayoutControls(int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (Layout().IsEmpty())
        return;
    LDialog::LayoutControls(x, y, width, height);
    // The content is at least as large as the area given: 600 by 400 with a layout of 500 by 700
    // becomes 600 by 700.
    SetContentSize(std::max(width, Layout().width), std::max(height, Layout().height));
}

void LEmbeddedWindow::SetEnabled(bool enabled)
{
    LSetViewEnabled(StandingView(), enabled);
}
