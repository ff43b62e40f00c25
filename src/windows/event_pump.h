#pragma once

#include "platform/base/loop.h"

#include <cstdint>
#include <functional>

// For code on the main thread that has to wait while windows stay alive.

// Handles what is waiting and returns.
void LDispatchPendingEvents();

// Handles events until the condition holds; false when that took longer.
bool LRunLoopWaitUntil(const std::function<bool()>& condition, uint32_t milliseconds = platform::kNoLimit);
