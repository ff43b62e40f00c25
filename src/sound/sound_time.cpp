#include "sound/sound_time.h"

#include "foundation/texts/format.h"

#include <cstdlib>

// Whole seconds go apart, so that long times don't overflow.
LSoundTime LSamplesToMs(LSoundTime frames, int32_t sample_rate)
{
    return sample_rate > 0 ? frames / sample_rate * 1000 + frames % sample_rate * 1000 / sample_rate : 0;
}

LSoundTime LMsToSamples(LSoundTime milliseconds, int32_t sample_rate)
{
    return sample_rate > 0 ? milliseconds / 1000 * sample_rate + milliseconds % 1000 * sample_rate / 1000 : 0;
}

// Negative times as well go to the nearest when they are cut afterwards.
static LSoundTime AwayFromZero(LSoundTime milliseconds, int half)
{
    return milliseconds < 0 ? milliseconds - half : milliseconds + half;
}

std::string LFormatTimeHMS(LSoundTime milliseconds)
{
    const char* sign = milliseconds < 0 ? "-" : "";
    const int64_t seconds = std::abs(milliseconds) / 1000;
    return LFormat("%s%d:%.2d:%.2d", sign, seconds / 3600, seconds / 60 % 60, seconds % 60);
}

std::string LFormatTimeHMSTenths(LSoundTime milliseconds)
{
    const LSoundTime rounded = AwayFromZero(milliseconds, 50);
    return LFormatTimeHMS(rounded) + LFormat(".%d", std::abs(rounded) % 1000 / 100);
}

std::string LFormatTimeHMSMillis(LSoundTime milliseconds)
{
    return LFormatTimeHMS(milliseconds) + LFormat(".%.3d", std::abs(milliseconds) % 1000);
}

std::string LFormatTimeHMSRounded(LSoundTime milliseconds)
{
    return LFormatTimeHMS(AwayFromZero(milliseconds, 500));
}

LSoundTime LParseTime(std::string_view text)
{
    constexpr LSoundTime kLongestField = 100'000'000'000'000; // further digits would overflow

    LSoundTime total = 0, field = 0; // the field: hours, minutes or seconds, so far as it is read
    int weight = 1000, colons = 0;   // of the next digit, in milliseconds
    bool is_negative = false;
    for (char c : text) {
        if (c >= '0' && c <= '9' && weight == 1000) {
            if (field >= kLongestField)
                continue;
            const LSoundTime longer = field * 10 + (c - '0') * 1000;
            total += longer - field;
            field = longer;
        } else if (c >= '0' && c <= '9') {
            total += (c - '0') * weight;
            weight /= 10;
        } else if ((c == '.' && weight == 1000) || (c == ':' && ++colons == 3)) {
            weight = 100;
        } else if (c == ':' && colons < 3) {
            total *= 60;
            field = 0;
        } else if (c == '-') {
            is_negative = true;
        }
    }
    return is_negative ? -total : total;
}
