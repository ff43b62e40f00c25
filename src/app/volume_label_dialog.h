#pragma once

#include <string>

namespace platform {
class View;
}

// Edits the name of a disc. True on OK; the name can be used then.
bool RunVolumeLabelDialog(platform::View* parent, std::string& label);
