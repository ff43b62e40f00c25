/*
 * Changes the order of the colour bytes and undoes the multiplication by alpha, pixel by pixel and
 * without memory of its own.
 */
#include "platform/pictures/channels.h"

#include <algorithm>

void platform::exchangeRedAndBlue(uint8_t* to, const uint8_t* from, size_t pixel_count, int bytes_per_pixel)
{
    for (size_t i = 0; i < pixel_count; ++i, to += bytes_per_pixel, from += 4) {
        // Kept aside because, in place, to[0] is overwritten before to[2] needs the old value.
        const uint8_t first = from[0];
        to[0] = from[2];
        to[1] = from[1];
        to[2] = first;
        if (bytes_per_pixel == 4)
            to[3] = from[3];
    }
}

void platform::makeAlphaStraight(uint8_t* pixels, size_t pixel_count)
{
    for (uint8_t* pixel = pixels; pixel < pixels + 4 * pixel_count; pixel += 4) {
        const int alpha = pixel[3];
        // Rounds to the nearest: 64 at alpha 128 gives (16320 + 64) / 128 = 128. A colour above
        // its alpha would pass 255 and is capped. At alpha 0 and 255 nothing changes.
        for (int i = 0; i < 3 && alpha > 0 && alpha < 255; ++i)
            pixel[i] = uint8_t(std::min((pixel[i] * 255 + alpha / 2) / alpha, 255));
    }
}
