#pragma once

namespace platform {
class View;
}

// "More Programs": what a person can do before and after a disc is burned, and the programs for it. They are started or
// installed from here.
void RunSuiteLauncher(platform::View* parent);
