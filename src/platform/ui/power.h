#pragma once

#include "platform/base/loop.h"

#include <functional>
#include <string>

// Asks the computer's login manager; where there is none, nothing happens and nothing is said.
namespace platform {

// Keeps the computer from going to sleep by itself as long as the token lives.
Token preventIdleSleep(const std::string& reason);

// Called before the computer goes to sleep, which waits until the function has returned.
Token watchSleep(std::function<void()> will_sleep);

} // namespace platform
