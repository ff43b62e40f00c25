#pragma once

#include <cstddef>
#include <cstdint>

// Which speakers the channels of a sound belong to. FFmpeg names a layout by a mask with a bit for each speaker;
// settings name it by its index in the list of usual layouts, from mono (0) and stereo (1) to 7.1 and beyond.
int LLayoutIndexFromMask(uint64_t mask);      // -1 when it isn't in the list
uint64_t LLayoutMaskFromIndex(int index);     // 0 for an index outside the list
int LGetDefaultLayoutIndex(uint8_t channels); // of the usual layout for so many channels; -1 when there is none

// Frames one after another become channels one after another, as some encoders want them. The scratch buffer has the
// same size.
void LDeinterleaveInPlace(float* samples, float* scratch, int64_t frames, uint8_t channels);
