#pragma once

#include "platform/ui/pull_down.h"

#include <cstdint>
#include <vector>

// A list of a window from which the user chooses one item. A choice sends the command set for it.
class LPullDown : public platform::PullDown {
public:
    using platform::PullDown::PullDown;

    int32_t addItem(const std::string& title, void* data);
    void deleteAllItems();
    void* getItemDataAtIndex(int32_t index) const; // null when there is no such item
    int32_t findItemWithData(const void* data) const;

    void setSelectionChangeCommand(int32_t command) { m_command = command; }

    void willOpen() override;
    void didClose() override;
    void didSelect() override;
    bool resignFirstResponder() override;

private:
    std::vector<void*> m_data;
    int32_t m_command = -1;
};
