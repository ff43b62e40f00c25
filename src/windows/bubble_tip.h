#pragma once

#include <memory>

class LCocoaTooltipImpl;
namespace platform {
class View;
}

// A tip and the control that it points at. Every window has one; dialogs may have more.
struct BubbleTip {
    std::shared_ptr<LCocoaTooltipImpl> tip; // null until it is first used
    std::weak_ptr<platform::View> anchor;
};
