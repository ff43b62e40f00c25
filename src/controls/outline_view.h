#pragma once

#include "platform/ui/item_view.h"

#include <cstdint>
#include <span>

// What the lists and trees of a window have in common: the commands that they send.
class LItemView : public platform::ItemView {
public:
    using platform::ItemView::ItemView;

    void setImages(std::span<const int32_t> image_ids); // an unknown id leaves its place empty

    void setSelectionChangeCommand(int32_t command) { m_selection_command = command; }
    void setDoubleClickCommand(int32_t command) { m_double_click_command = command; }
    void setCheckStateChangeCommand(int32_t command) { m_check_command = command; }

    void didChangeSelection() override { send(m_selection_command); }
    bool didDoubleClick(platform::Item&) override;
    void didCheck(platform::Item&) override { send(m_check_command); }
    bool didAskForMenu() override;
    bool keyDown(const platform::Event& event) override;
    bool mouseDown(const platform::Event& event) override;
    bool rightMouseDown(const platform::Event& event) override;

private:
    void send(int32_t command);
    void noteClick(const platform::Event& event);

    int32_t m_selection_command = -1;
    int32_t m_double_click_command = -1;
    int32_t m_check_command = -1;
};
