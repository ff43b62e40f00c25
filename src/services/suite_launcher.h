#pragma once

#include <string>

namespace platform {
class View;
}

// "More Programs": what a person can do before and after a disc is burned, and the programs for it. They are started or
// installed from here. It opens with the tab of this label; empty: where it was closed.
void RunSuiteLauncher(platform::View* parent, const std::string& tab);
