/*
 * Shows a panel without blocking and ties it to its owner: RunModal subscribes to the notices of
 * the owner's top-level window, and FollowOwner turns them into closing, cancelling, hiding or
 * showing again. m_auto_close picks the behaviour: either the panel cancels itself when the owner
 * changes or focus goes, or it stays and may hide with the owner. EndDialog drops the subscription
 * before it takes the dialog down.
 */
#include "windows/dialogs/tool_window.h"

#include "windows/content_view.h"
#include "windows/native_window.h"

bool LToolWindow::RunModal(LWindow* owner, ShowAt place)
{
    if (!ShowModeless(owner, place, m_show))
        return false;
    // SetAutoClose only stores the flag while there is no native window, so it is passed on here.
    static_cast<LNativePanel&>(*GetNativeWindow()).setAutoCloseOnFocusLost(m_auto_close);
    if (const LWindow* const top = owner ? owner->GetTopLevelWindow() : nullptr)
        m_following = top->ContentView()->observe([this](LWindowNotice notice) { FollowOwner(notice); });
    return true;
}

void LToolWindow::FollowOwner(LWindowNotice notice)
{
    if (!IsAlive())
        return;
    // A panel with a miniaturise button of its own is left alone when the owner goes down or comes
    // back.
    const bool hides_with_owner = !m_auto_close && !(GetNativeWindow()->style() & platform::kMiniaturizable);
    switch (notice) {
    case LWindowNotice::Destroyed:
        Close();
        break;
    case LWindowNotice::Resizing:
    case LWindowNotice::WillMiniaturize:
        if (m_auto_close)
            SendCommand(kCommandCancel);
        else if (hides_with_owner && notice == LWindowNotice::WillMiniaturize)
            GetNativeWindow()->orderOut();
        break;
    case LWindowNotice::DidDeminiaturize:
        if (hides_with_owner) {
            GetNativeWindow()->deminiaturize(); // some window managers minimise it with its owner
            GetNativeWindow()->orderFront();
        }
        break;
    case LWindowNotice::ResignedKey: // perhaps to this window
        break;
    }
}

void LToolWindow::SetAutoClose(bool auto_close)
{
    m_auto_close = auto_close;
    if (IsAlive())
        static_cast<LNativePanel&>(*GetNativeWindow()).setAutoCloseOnFocusLost(auto_close);
}

void LToolWindow::EndDialog(int32_t result)
{
    m_following.reset();
    // Losing focus while closing then makes OnDeactivate return early instead of sending a cancel
    // for a dialog that is already ending.
    SetAutoClose(false);
    Layout().DeleteRows();
    LDialog::EndDialog(result);
}

void LToolWindow::OnDeactivate()
{
    if (!m_auto_close)
        return;
    CommitText();
    Show(false);
    SendCommand(kCommandCancel);
}
