/*
 * Lets a task on the main thread share it with a modal window, one turn of events at a time. Begin
 * opens the session and disables the menus, HandleEvents gives it a turn, and End undoes both. End
 * may come from a handler during such a turn, or twice.
 */
#include "windows/dialogs/modal_session.h"

#include "foundation/system/unattended.h"
#include "platform/ui/application.h"
#include "windows/content_view.h"
#include "windows/event_pump.h"
#include "windows/modal_menus.h"
#include "windows/window.h"

using platform::Application;

void LModalSession::Begin()
{
    // End marks the task as cancelled, so it must come before m_cancelled is set anew.
    End();
    platform::Window* const native = m_window.IsAlive() ? m_window.ContentView()->window() : nullptr;
    m_cancelled = !native && !LIsUnattended();
    if (!native)
        return;
    m_session = Application::shared().beginModal(*native);
    LDisableMenusForModal();
    HandleEvents();
}

void LModalSession::End()
{
    m_cancelled = true;
    if (!m_session)
        return;
    Application::shared().endModal(m_session);
    m_session.reset();
    LEnableMenusAfterModal();
}

void LModalSession::HandleEvents()
{
    WillHandleEvents();
    if (LIsUnattended()) {
        LDispatchPendingEvents();
        m_cancelled |= Application::shared().isTerminating(); // as it ends the session of a window
    }
    const auto session = m_session; // a handler may end it
    if (session && Application::shared().runModalSession(*session))
        End();
}
