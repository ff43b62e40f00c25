#pragma once

#include "platform/base/loop.h"
#include "platform/ui/view.h"
#include "windows/command_ids.h"

#include <memory>

class LWindow;

// Turns the clicks in a list or tree of a window into commands, which are posted: the control has handled the click by
// then. Its header and its scrollers don't count.
class LListClicks {
public:
    LListClicks(int32_t id, LWindow* window); // hears nothing when there is no such control
    LListClicks(const LListClicks&) = delete;
    LListClicks& operator=(const LListClicks&) = delete;

    void invalidate() { m_monitor.reset(); }

    void setClickCommand(int32_t command) { m_click = command; }
    void setDoubleClickCommand(int32_t command) { m_double_click = command; } // the first click has sent its own
    void setRightClickCommand(int32_t command) { m_right_click = command; }

private:
    void handleMouseDown(const platform::Event& event) const;
    int32_t commandFor(const platform::Event& event) const;

    std::weak_ptr<platform::View> m_control;
    platform::Token m_monitor;
    int32_t m_click = kNoCommand;
    int32_t m_double_click = kNoCommand;
    int32_t m_right_click = kNoCommand;
};
