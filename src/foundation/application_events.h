#pragma once

#include "foundation/threads/signal.h"

// Set once when the program is about to end; long-lived workers wait for it beside their own events.
LSignalObject& LGetApplicationClosingSignal();
