/*
 * Cuts the steady clock down to 32 bits, so microseconds wrap after about 71 minutes and
 * milliseconds after about 49 days, and draws random numbers from the C library.
 */
#include "foundation/counters.h"

#include <chrono>
#include <cstdlib>
#include <random>

namespace {

template<class Unit>
uint32_t CountSteadily()
{
    return uint32_t(std::chrono::duration_cast<Unit>(std::chrono::steady_clock::now().time_since_epoch()).count());
}

} // namespace

uint32_t LGetMicroseconds()
{
    return CountSteadily<std::chrono::microseconds>();
}

uint32_t LGetMilliseconds()
{
    return CountSteadily<std::chrono::milliseconds>();
}

int LRandom()
{
    [[maybe_unused]] static const bool seeded = (std::srand(std::random_device()()), true);
    return std::rand();
}

bool LRandomBit()
{
    // Bit 14 is the highest that rand is sure to fill, as RAND_MAX is at least 32767.
    return LRandom() >> 14 & 1;
}
