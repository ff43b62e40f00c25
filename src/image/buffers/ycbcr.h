#pragma once

#include "image/buffers/image_format.h"

// Colours between RGB and YCbCr, in integers: every weight is 1024 times the exact one.
struct LYCbCrMatrix {
    struct Weights {
        int16_t r, g, b;
    };
    Weights y, cb, cr;
    int16_t y_bias; // the black level and half a unit for rounding

    int16_t luma, cr_to_r, cb_to_g, cr_to_g, cb_to_b;
    int16_t rgb_bias;
};

// BT.601 is for small pictures, BT.709 for large ones; studio range for YUYV, YUV420 and NV12, full range for
// YUV420Full.
constexpr LYCbCrMatrix kBT601Studio = {
    {263, 516, 100}, {-152, -298, 450}, {450, -377, -73}, 16896, 1192, 1634, -401, -832, 2066, -18560};
constexpr LYCbCrMatrix kBT601Full = {
    {306, 601, 117}, {-173, -339, 512}, {512, -429, -83}, 512, 1024, 1436, -352, -731, 1815, 512};
constexpr LYCbCrMatrix kBT709Studio = {
    {187, 629, 63}, {-103, -347, 450}, {450, -409, -41}, 16896, 1192, 1836, -218, -546, 2163, -18560};
constexpr LYCbCrMatrix kBT709Full = {
    {218, 732, 74}, {-117, -395, 512}, {512, -465, -47}, 512, 1024, 1613, -192, -479, 1900, 512};

constexpr uint8_t LRGBToY(const LYCbCrMatrix& matrix, int r, int g, int b)
{
    return (matrix.y.r * r + matrix.y.g * g + matrix.y.b * b + matrix.y_bias) >> 10;
}

// The channels are sums over 2^shift pixels, the answer is for their average. Exactly half a unit rounds down.
constexpr uint8_t LRGBToChroma(const LYCbCrMatrix::Weights& weights, int r, int g, int b, int shift)
{
    return 128 + ((weights.r * r + weights.g * g + weights.b * b + (512 << shift) - 1) >> (10 + shift));
}

constexpr uint8_t LRGBToYStudio(int r, int g, int b)
{
    return LRGBToY(kBT601Studio, r, g, b);
}
constexpr uint8_t LRGBToCbStudio(int r, int g, int b, int shift)
{
    return LRGBToChroma(kBT601Studio.cb, r, g, b, shift);
}
constexpr uint8_t LRGBToCrStudio(int r, int g, int b, int shift)
{
    return LRGBToChroma(kBT601Studio.cr, r, g, b, shift);
}
constexpr uint8_t LRGBToYFull(int r, int g, int b)
{
    return LRGBToY(kBT601Full, r, g, b);
}
constexpr uint8_t LRGBToCbFull(int r, int g, int b, int shift)
{
    return LRGBToChroma(kBT601Full.cb, r, g, b, shift);
}
constexpr uint8_t LRGBToCrFull(int r, int g, int b, int shift)
{
    return LRGBToChroma(kBT601Full.cr, r, g, b, shift);
}
