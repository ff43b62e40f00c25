#pragma once

// For this folder only.

#include "platform/ui/keyboard.h"

class QKeyEvent;

namespace platform {

uint16_t keyCodeOf(const QKeyEvent& event);
bool hasCapsLock(const QKeyEvent& event); // of events that come from a keyboard

} // namespace platform
