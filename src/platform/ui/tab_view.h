#pragma once

#include "platform/ui/control.h"

#include <memory>
#include <string>
#include <vector>

namespace platform {

// A row of tabs over a frame. What lies under each tab is shown and hidden by the program, or by the tab view itself
// for tabs that were given a page.
class TabView : public Control {
public:
    explicit TabView(const Rect& frame = {});

    void insertTab(int index, const std::string& label, std::shared_ptr<View> page = nullptr);
    void removeTab(int index);
    int tabCount() const;
    std::string label(int index) const;
    View* page(int index) const;
    int selectedTab() const { return m_selected; } // -1: there are none
    void select(int index);
    Rect pageRect() const; // in the tab view

    // Also when the program selects.
    virtual void willSelect() {}
    virtual void didSelect() {}

    // For this folder only.
    void tabChanged();
    void placePages();

private:
    std::vector<std::shared_ptr<View>> m_pages; // null for tabs without
    int m_selected = -1;
};

} // namespace platform
