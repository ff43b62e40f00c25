#include "windows/dialogs/tool_window.h"

#include "windows/content_view.h"
#include "windows/native_window.h"

bool LToolWindow::RunModal(LWindow* owner, ShowAt place)
{
    if (!ShowModeless(owner, place, m_show))
        return false;
    static_cast<LCocoaPanelImpl&>(*GetNSWindow()).setAutoCloseOnFocusLost(m_auto_close);
    if (const LWindow* const top = owner ? owner->GetTopLevelWindow() : nullptr)
        m_following = top->ContentView()->observe([this](LWindowNotice notice) { FollowOwner(notice); });
    return true;
}

void LToolWindow::FollowOwner(LWindowNotice notice)
{
    if (!IsAlive())
        return;
    const bool is_back = notice == LWindowNotice::DidDeminiaturize;
    if (notice == LWindowNotice::Destroyed || (m_auto_close && !is_back))
        SendCommand(kCommandCancel);
    else if (notice == LWindowNotice::WillMiniaturize)
        GetNSWindow()->orderOut();
    else if (is_back)
        GetNSWindow()->orderFront();
}

void LToolWindow::SetAutoClose(bool auto_close)
{
    m_auto_close = auto_close;
    if (IsAlive())
        static_cast<LCocoaPanelImpl&>(*GetNSWindow()).setAutoCloseOnFocusLost(auto_close);
}

void LToolWindow::EndDialog(int32_t result)
{
    m_following.reset();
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
