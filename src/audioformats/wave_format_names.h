#pragma once

#include <cstdint>

// What the samples of a WAV file are packed with, by the tag of its format.
const char* LNameOfWaveTag(uint16_t tag);
