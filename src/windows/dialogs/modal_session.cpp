#include "windows/dialogs/modal_session.h"

#include "platform/ui/application.h"
#include "windows/content_view.h"
#include "windows/event_pump.h"
#include "windows/modal_menus.h"
#include "windows/unattended.h"
#include "windows/window.h"

#include <chrono>
#include <poll.h>

using platform::Application;
using std::chrono::steady_clock;

static constexpr std::chrono::milliseconds kBetweenEvents{2};

void LModalSession::Begin()
{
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

bool LModalSession::IsCancelled()
{
    if (steady_clock::now() >= m_next_events) {
        HandleEvents();
        m_next_events = steady_clock::now() + kBetweenEvents;
    }
    return m_cancelled;
}

bool LModalSession::Wait(uint32_t milliseconds)
{
    return WaitFor(
               {}, [] { return false; }, milliseconds) == LWaitResult::Cancelled;
}

LWaitResult LModalSession::WaitForSignal(const LSignalObject& signal, uint32_t milliseconds)
{
    const pollfd readable = {signal.Descriptor(), POLLIN, 0};
    return WaitFor(
        {&readable, 1}, [&signal] { return signal.IsSet(); }, milliseconds);
}

LWaitResult LModalSession::WaitForPollSet(LPollSet& set, uint32_t milliseconds)
{
    return WaitFor(
        set.Entries(), [&set] { return set.Test(); }, milliseconds);
}

LWaitResult LModalSession::WaitFor(
    std::span<const pollfd> descriptors, const std::function<bool()>& is_ready, uint32_t milliseconds)
{
    const auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    platform::Token watch;
    for (;;) {
        HandleEvents();
        if (m_cancelled)
            return LWaitResult::Cancelled;
        if (is_ready())
            return LWaitResult::Ready;
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - steady_clock::now()).count();
        if (left <= 0)
            return LWaitResult::TimedOut;
        // It only wakes the loop, once: a message box that opens meanwhile is not to be kept busy by it.
        if (!watch && !descriptors.empty())
            watch = platform::watchAny(descriptors, [&watch] { watch = nullptr; });
        platform::runOnce(uint32_t(left));
    }
}
