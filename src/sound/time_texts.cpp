/*
 * Writes milliseconds as text by cutting, and rounds by adding half a unit first.
 */
#include "sound/time_texts.h"

#include "foundation/texts/format.h"

#include <cstdlib>

std::string LFormatTimeHMS(int64_t milliseconds)
{
    // Kept apart, because a time such as -500 has 0 seconds, which carry no sign.
    const char* sign = milliseconds < 0 ? "-" : "";
    const int64_t seconds = std::abs(milliseconds) / 1000;
    return LFormat("%s%d:%.2d:%.2d", sign, seconds / 3600, seconds / 60 % 60, seconds % 60);
}

std::string LFormatTimeHMSTenths(int64_t milliseconds)
{
    // Added before the split, so that it carries: 59960 becomes 60010, which is 0:01:00.0.
    const int64_t rounded = milliseconds + 50;
    return LFormatTimeHMS(rounded) + LFormat(".%d", std::abs(rounded) % 1000 / 100);
}

std::string LFormatTimeHMSMillis(int64_t milliseconds)
{
    return LFormatTimeHMS(milliseconds) + LFormat(".%.3d", std::abs(milliseconds) % 1000);
}

std::string LFormatTimeHMSRounded(int64_t milliseconds)
{
    return LFormatTimeHMS(milliseconds + 500);
}
