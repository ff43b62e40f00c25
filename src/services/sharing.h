#pragma once

#include <cstdint>

class LTabbedToolBar;

// With these people tell others about the program. There are none while it has no page to tell of.

void AddShareItems(LTabbedToolBar& tool_bar);
bool HandleShareCommand(LTabbedToolBar& tool_bar, int32_t command); // false when it isn't one of them
