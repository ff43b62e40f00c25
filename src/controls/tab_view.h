#pragma once

#include "platform/ui/tab_view.h"

#include <cstdint>

// The tabs of a window. Commands below 0 are not sent; the others also when the program selects a tab.
class LTabView : public platform::TabView {
public:
    LTabView(const platform::Rect& frame) : TabView(frame) { setInsets({7, 6, 7, 10}); }

    void setSelectingCmd(int32_t command) { m_selecting_command = command; } // while the old one is still selected
    void setSelectedCmd(int32_t command) { m_selected_command = command; }

    void willSelect() override { send(m_selecting_command); }
    void didSelect() override { send(m_selected_command); }

private:
    void send(int32_t command);

    int32_t m_selecting_command = -1;
    int32_t m_selected_command = -1;
};
