#pragma once

#include <memory>

class LTooltip;
namespace platform {
class View;
}

// A tip and the control that it points at. Every window has one; dialogs may have more.
struct BubbleTip {
    std::shared_ptr<LTooltip> tip; // null until it is first used
    std::weak_ptr<platform::View> anchor;
};
