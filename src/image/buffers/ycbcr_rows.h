#pragma once

#include "image/buffers/ycbcr.h"

// The inner loops of the conversions with YCbCr, a row at a time. Their results are those of the integer formulas in
// ycbcr.h to the bit.

void LBGRAToLuma(const LYCbCrMatrix& matrix, const uint8_t* bgra, uint8_t* y, int width);

// One sample for each 2 x 2 pixels of two rows; the last pixel of an odd width counts twice. With the same row twice,
// one sample for each two pixels.
void LBGRAToChroma(
    const LYCbCrMatrix& matrix, const uint8_t* top, const uint8_t* bottom, uint8_t* cb, uint8_t* cr, int width);

// Takes a chroma sample for every pixel.
void LYCbCrToBGRA(
    const LYCbCrMatrix& matrix, const uint8_t* y, const uint8_t* cb, const uint8_t* cr, uint8_t* bgra, int width);

void LDoubleSamples(const uint8_t* from, uint8_t* to, int to_count);
void LSplitPairs(const uint8_t* pairs, uint8_t* first, uint8_t* second, int count);
void LJoinPairs(const uint8_t* first, const uint8_t* second, uint8_t* pairs, int count);

// Moves samples to another range: (sample x weight + bias) / 1024, at least `lowest`.
struct LRangeChange {
    int weight, bias, lowest;
};
void LChangeRange(const LRangeChange& change, const uint8_t* from, uint8_t* to, int count);
