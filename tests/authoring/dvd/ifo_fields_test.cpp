/*
 * Compares encoded times, video attributes and colors with values worked out by hand.
 */
#include "authoring/dvd/ifo_fields.h"

#include <gtest/gtest.h>

TEST(IfoFields, PlaybackTimes)
{
    // This is 1:02:03 in ticks of 90 kHz. The last byte holds the frame rate in its top two bits
    // and the frame in decimal digits: 0x40 + 0x11 for frame 11 of PAL.
    constexpr int64_t kTime = 3723 * 90'000;
    EXPECT_EQ(EncodePlaybackTime(kTime + 11 * 3600, true), 0x01020351);
    EXPECT_EQ(EncodePlaybackTime(kTime + 14 * 3003, false), 0x010203D4);
    // A tick too few still counts as frame 14.
    EXPECT_EQ(EncodePlaybackTime(kTime + 14 * 3003 - 1, false), 0x010203D4);
    EXPECT_EQ(EncodePlaybackTime(kTime - 1, true), 0x01020340);
    EXPECT_EQ(EncodePlaybackTime(kTime - 1, false), 0x010203C0);
}

TEST(IfoFields, VideoAttributes)
{
    EXPECT_EQ(EncodeVideoAttributes({.is_pal = true, .is_widescreen = true}), 0x5C00);
    EXPECT_EQ(EncodeVideoAttributes({}), 0x4300);
}

// Players take Y, Cr, Cb.
TEST(IfoFields, Colors)
{
    EXPECT_EQ(EncodeColor(0xFFFFFF), 0xEB8080);
    EXPECT_EQ(EncodeColor(0xFF0000), 0x51F05A);
    EXPECT_EQ(EncodeColor(0x0000FF), 0x296EF0);
}
