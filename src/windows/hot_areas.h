#pragma once

#include "painting/pixels.h"
#include "platform/base/loop.h"
#include "windows/bubble_tip.h"

#include "foundation/rectangle.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace platform {
struct Event;
}
class LContentView;
class LWindow;

// Makes controls of a window clickable that aren't by themselves, such as pictures. Over them the pointer is a hand.
class LHotAreaMouseHandler {
public:
    LHotAreaMouseHandler() = default;
    ~LHotAreaMouseHandler();
    LHotAreaMouseHandler(const LHotAreaMouseHandler&) = delete;
    LHotAreaMouseHandler& operator=(const LHotAreaMouseHandler&) = delete;

    void Attach(LWindow* window);

    // Over the control where it lies now. Of areas that overlap, the one added last counts.
    void AddArea(int32_t control, int32_t click_command, int32_t hover_command = 0); // posted when the pointer comes

    BubbleTip tip; // hidden when the pointer leaves the area

private:
    struct Area {
        int32_t control;
        LRectangle rect; // pixels of the window
        int32_t click_command;
        int32_t hover_command;
    };

    void OnEvent(const platform::Event& event);
    void PointTo(const Area* area); // null: to none
    const Area* FindArea(const platform::Event& event) const;
    LWindow* Owner() const;

    std::weak_ptr<LContentView> m_view;
    platform::Token m_monitor;
    std::vector<Area> m_areas;
    int32_t m_hovered = 0; // the control
};
