#pragma once

#include "platform/ui/control.h"

#include <string>

namespace platform {

// A button that opens a list of which one item is chosen.
class PullDown : public Control {
public:
    explicit PullDown(const Rect& frame = {});

    int addItem(const std::string& title); // its index
    void removeAllItems();
    int itemCount() const;
    std::string itemTitle(int index) const;
    void select(int index);
    int selectedIndex() const; // -1: none

    virtual void willOpen() {}
    virtual void didClose() {}
    virtual void didSelect() {} // also when the same item was chosen again
};

} // namespace platform
