#pragma once

#include <string>

namespace platform {
class View;
}

// For windows that lead to something which needs a component, see foundation/system/components.h. When it is missing,
// it is installed if the maker's server has it, else a message names the package.
bool LInstallComponentWithDialog(const std::string& component, std::string& path, platform::View* parent);
