#pragma once

#include "platform/base/loop.h"

#include <functional>
#include <string>

// Asks the computer's login manager and the desktop; where there is none, nothing happens and nothing is said.
namespace platform {

// As long as the token lives, the computer doesn't sleep, neither by itself nor when somebody wants it to; it does when
// a laptop is closed. For what must not be cut off, such as writing a disc; neither is the session ended nor the
// computer switched off unasked.
Token preventSleep(const std::string& reason);

// A closed laptop works on, too, and sleeps once the token is gone. It may lie in a bag: only for what a sleep ruins.
Token preventSleepOfClosedLaptop(const std::string& reason);

// Desktops that ask the person before they end the session name the program and the reason.
Token preventLogout(const std::string& reason);

// It doesn't go to sleep by itself, and its screen stays on.
Token preventIdleSleep(const std::string& reason);

// Called before the computer goes to sleep, which waits until the function has returned.
Token watchSleep(std::function<void()> will_sleep);

} // namespace platform
