#pragma once

struct LDiskBurnSettings;

namespace platform {
class View;
}

// Asks for one of the computer's drives and stores it in the burn settings. False when cancelled.
class SelectBurnerDialog {
public:
    static bool DoModal(platform::View* parent, LDiskBurnSettings& settings, const char* title = nullptr,
        const char* message = nullptr);
};
