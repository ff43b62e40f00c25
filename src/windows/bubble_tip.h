#pragma once

#include <memory>

namespace platform {
class View;
}

// The small panel that shows a tip.
class LTipPanel {
public:
    virtual ~LTipPanel() = default;
    virtual void hide() = 0;
};

// A tip and the control that it points at. Every window has one; dialogs may have more.
struct BubbleTip {
    std::shared_ptr<LTipPanel> tip; // null until it is first used
    std::weak_ptr<platform::View> anchor;
};
