#pragma once

#include <functional>

// Runs work on a thread of its own that has no administrator's rights: as "nobody" when root runs the tests, otherwise
// as the user who does. True when it was "nobody".
bool RunAsOtherUser(const std::function<void()>& work);
