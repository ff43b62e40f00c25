#pragma once

#include <string>

namespace platform {
class View;
}

// Shows the names that an ISO disc cannot hold, one a line.
void RunLongNamesDialog(platform::View* parent, const std::string& names);
