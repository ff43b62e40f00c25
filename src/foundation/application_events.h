#pragma once

#include "foundation/threads/signal.h"

#include <cstdint>
#include <string_view>

// Set once when the program is about to end; long-lived workers wait for it beside their own events.
LSignalObject& LGetApplicationClosingSignal();

// Counters and the last failure of this run, kept in the settings.
void IncrementUsageStat(std::string_view name);
void SetLastFailure(std::string_view text);
