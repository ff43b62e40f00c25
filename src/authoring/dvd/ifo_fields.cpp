/*
 * Packs playing times, stream descriptions and colours into the fields that the tables of a DVD
 * hold.
 */
#include "authoring/dvd/ifo_fields.h"

#include "foundation/big_endian.h"
#include "media/dvd/nav_pack.h"

uint32_t EncodePlaybackTime(int64_t ticks, bool is_pal)
{
    constexpr int64_t kSecond = 90'000;
    const int64_t length = is_pal ? 3600 : 3003; // of a picture
    // Rounding can fill up the second, and picture 25 or 30 doesn't exist. In PAL, 179,000 ticks
    // are one second and 89,000 ticks, which round to 25 pictures and so become 2 seconds and 0
    // pictures.
    const int64_t pictures = (ticks % kSecond + length / 2) / length;
    const bool is_next_second = pictures == (is_pal ? 25 : 30);
    return dvd::EncodePlaybackTime(ticks / kSecond + is_next_second, is_next_second ? 0 : pictures, is_pal);
}

uint16_t EncodeVideoAttributes(const DvdStreams& streams)
{
    constexpr uint32_t kMpeg2 = 0x4000;
    constexpr uint32_t kPal = 0x1000;
    constexpr uint32_t kWidescreen = 0x0C00; // a 4:3 screen shows it with bars, or cut
    constexpr uint32_t kNeitherBarsNorCut = 0x0300;
    return uint16_t(kMpeg2 | (streams.is_pal ? kPal : 0) | (streams.is_widescreen ? kWidescreen : kNeitherBarsNorCut));
}

void WriteStreamAttributes(uint8_t* block, const DvdStreams& streams)
{
    constexpr uint32_t kStereoAc3 = 0x00C1;
    constexpr size_t kSoundCount = 2;
    constexpr size_t kSound = 4;
    constexpr size_t kSubPictureCount = 84;
    WriteBig16(block, EncodeVideoAttributes(streams));
    // Also the count of sound streams: 0 or 1.
    WriteBig16(block + kSoundCount, streams.has_sound);
    if (streams.has_sound)
        WriteBig16(block + kSound, kStereoAc3);
    WriteBig16(block + kSubPictureCount, streams.sub_pictures); // whose attributes are all zero
}

uint32_t EncodeColor(uint32_t color)
{
    const int red = color >> 16 & 0xFF;
    const int green = color >> 8 & 0xFF;
    const int blue = color & 0xFF;
    // Factors are in 1024ths. The 16896 is 16.5 of them, the offset of 16 and a half for rounding.
    // White gives 235, 128, 128 and black 16, 128, 128.
    const int y = (263 * red + 516 * green + 100 * blue + 16896) >> 10;
    const int cr = ((450 * red - 377 * green - 73 * blue + 511) >> 10) + 128;
    const int cb = ((450 * blue - 152 * red - 298 * green + 511) >> 10) + 128;
    return uint32_t(y << 16 | cr << 8 | cb);
}
