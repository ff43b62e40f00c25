#pragma once

#include <string_view>

namespace platform {
class View;
}

// Asks how sound lies in files that don't tell it. Begins with what is stored in this section of the settings (see
// LFindRawAudioSection) and stores the answer there. True on OK.
bool RunRawEncoderOptionsDialog(platform::View* parent, std::string_view section);
