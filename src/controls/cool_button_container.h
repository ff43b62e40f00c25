#pragma once

#include <cstdint>

class LCocoaButtonImpl;
class LWindow;

// Drives the flat buttons of a window by their ids; other ids are ignored.
class LCoolButtonContainer {
public:
    void SetWindow(LWindow* window) { m_window = window; }

    void SetButtonChecked(int32_t id, bool checked); // it stays down while it is
    void CheckButton(int32_t id) { SetButtonChecked(id, true); }
    void UncheckButton(int32_t id) { SetButtonChecked(id, false); }
    bool IsButtonDown(int32_t id) const;

    void SetBorderOnHover(int32_t id, bool border_on_hover); // else the border is always there
    void SetButtonCommands(int32_t id, int32_t release, int32_t press, bool border_on_hover);

private:
    LCocoaButtonImpl* Find(int32_t id) const;

    LWindow* m_window = nullptr;
};
