#include "windows/hot_areas.h"

#include "platform/graphics/cursor.h"
#include "platform/ui/application.h"
#include "windows/native_window.h"
#include "windows/painting/cursors.h"
#include "windows/window.h"

#include <algorithm>

using platform::Event;
using platform::EventType;

LHotAreaMouseHandler::~LHotAreaMouseHandler()
{
    PointTo(nullptr);
}

void LHotAreaMouseHandler::Attach(LWindow* window)
{
    PointTo(nullptr);
    m_view.reset();
    m_monitor = nullptr;
    if (!window || !window->ContentView())
        return;
    m_view = window->ContentView()->shared<LContentView>();
    // The controls keep their events from the views behind them.
    m_monitor = platform::Application::shared().addEventMonitor([this](const Event& event) {
        OnEvent(event);
        return false;
    });
}

LWindow* LHotAreaMouseHandler::Owner() const
{
    const auto view = m_view.lock();
    return view ? view->attachedWindow() : nullptr;
}

void LHotAreaMouseHandler::AddArea(int32_t control, int32_t click_command, int32_t hover_command)
{
    if (const LWindow* const owner = Owner())
        m_areas.push_back({control, owner->GetItemRect(control), click_command, hover_command});
}

const LHotAreaMouseHandler::Area* LHotAreaMouseHandler::FindArea(const Event& event) const
{
    const double scale = Owner()->GetScaleFactor();
    const platform::Point point = Owner()->ContentView()->fromWindow(event.location);
    const auto area = std::find_if(m_areas.rbegin(), m_areas.rend(),
        [&](const Area& candidate) { return candidate.rect.Contains(point.x * scale, point.y * scale); });
    return area == m_areas.rend() ? nullptr : &*area;
}

void LHotAreaMouseHandler::OnEvent(const Event& event)
{
    LWindow* const owner = Owner();
    const platform::Window* const native = owner ? owner->ContentView()->window() : nullptr;
    if (!native || event.window.get() != native || !event.isMouse())
        return;
    const bool is_usable = platform::Application::shared().takesInput(*native) && LIsNativeWindowEnabled(native);
    const Area* const area = is_usable && event.type != EventType::MouseExited ? FindArea(event) : nullptr;
    PointTo(area);
    if (area && event.type == EventType::LeftMouseDown)
        owner->PostCommand(area->click_command);
}

void LHotAreaMouseHandler::PointTo(const Area* area)
{
    const int32_t control = area ? area->control : 0;
    if (control == m_hovered)
        return;
    LWindow* const owner = Owner();
    if (m_hovered && owner)
        owner->HideToolTip(tip);
    m_hovered = control;
    if (!area) {
        LSetArrowCursor();
        return;
    }
    platform::Cursor::show();
    platform::Cursor(platform::CursorShape::PointingHand).set();
    if (area->hover_command && owner)
        owner->PostCommand(area->hover_command);
}
