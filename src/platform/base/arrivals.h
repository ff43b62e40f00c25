#pragma once

#include "platform/base/loop.h"

#include <functional>
#include <set>
#include <string>

namespace platform {

// Calls arrived on the main thread for each file that is made in one of these folders, moved there, or gets another
// name. Not for folders of shares, which might not answer.
Token watchArrivals(const std::set<std::string>& folders, std::function<void(std::string path)> arrived);

} // namespace platform
