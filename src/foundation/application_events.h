#pragma once

#include "foundation/threads/signal.h"

// Set once when the program is about to end; long-lived workers wait for it beside their own events.
LSignalObject& LGetApplicationClosingSignal();

void LSetApplicationClosing();
bool LIsApplicationClosing(); // whoever would wait for a thread in a destructor doesn't do so any more
