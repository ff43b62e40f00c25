#pragma once

#include <string>
#include <vector>

namespace platform {

struct SoundDevice {
    std::string id;
    std::string name; // for people
};

// What the desktop can send sounds to. Waits for the sound server, a second at most; without one there are none.
std::vector<SoundDevice> listSoundDevices();

} // namespace platform
