#pragma once

#include <cstdint>

// Steady counters that wrap; only differences mean anything.
uint32_t LGetMicroseconds();
uint32_t LGetMilliseconds();

int LRandom();
bool LRandomBit();
