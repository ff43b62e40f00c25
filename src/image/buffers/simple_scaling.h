#pragma once

#include "image/buffers/image_buffer.h"

// Entry n is 255 / n, and entry 0 is 0.
const uint8_t* LGetReciprocal255Table();

// Scales a picture of a packed RGB format onto another of the same format. Walks along both sides of the pictures and
// mixes neighbours where it skips or repeats pixels. Cannot do pictures one pixel wide or high.
bool BoxScaleImage(LImageBuffer& destination, const LImageBuffer& source);
