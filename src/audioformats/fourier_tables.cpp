/*
 * Computes the bit-reversed indices and the angles for one transform size; another Init replaces
 * them all.
 */
#include "audioformats/fourier_tables.h"

#include <cmath>
#include <numbers>

void FourierTables::Init(uint64_t wanted_bits)
{
    bits = wanted_bits;
    size = uint64_t(1) << bits;
    reversed.assign(size, 0);
    cosine.resize(size);
    sine.resize(size);
    for (uint64_t i = 0; i < size; i++) {
        // The lowest bit is taken first and ends up highest: with 3 bits, 1 becomes 4.
        for (uint64_t bit = 0; bit < bits; bit++)
            reversed[i] = 2 * reversed[i] + (i >> bit & 1);
        const double angle = double(i) * 2 * std::numbers::pi / double(size);
        cosine[i] = std::cos(angle);
        sine[i] = std::sin(angle);
    }
}
