/*
 * Checks the bytes that BluraySoundEncoder makes. Samples go in with Write in pieces of any
 * length, GetPacket gives packets of 480 sample frames, and Flush fills up the last one.
 */
#include "media/encoders/bluray_sound_encoder.h"

#include <gmock/gmock.h>

static std::vector<uint8_t> Bytes(const EncodedPacket& packet, size_t begin, size_t count)
{
    return {packet.data.begin() + begin, packet.data.begin() + begin + count};
}

TEST(BluraySoundEncoder, PacksSamples)
{
    BluraySoundEncoder encoder;
    ASSERT_TRUE(encoder.Open(96'000, 2));
    std::vector<float> sound(580 * 2, 0.25f);
    sound[0] = 1;
    sound[1] = -1;
    sound[2] = 1.5; // would turn around
    sound[3] = -7;
    EXPECT_TRUE(encoder.Write(sound.data(), 100) && encoder.Write(sound.data() + 200, 480));

    EncodedPacket packet;
    ASSERT_TRUE(encoder.GetPacket(packet));
    // A header of 4 bytes, then 480 frames of 2 channels with 3 bytes each: 4 + 2880.
    EXPECT_EQ(packet.data.size(), 2884u);
    EXPECT_EQ(packet.pts, 0);
    EXPECT_THAT(Bytes(packet, 0, 16),
        testing::ElementsAre(11, 0x40, 0x34, 0xE0, 0x7F, 255, 255, 0x80, 0, 0, 0x7F, 255, 255, 0x80, 0, 0));
    EXPECT_FALSE(encoder.GetPacket(packet));

    EXPECT_TRUE(encoder.Flush());
    ASSERT_TRUE(encoder.GetPacket(packet));
    EXPECT_EQ(packet.pts, 480);
    EXPECT_THAT(Bytes(packet, 0, 7), testing::ElementsAre(11, 0x40, 0x34, 0xC0, 0x20, 0, 0));
    // 100 of the 580 frames are left, so 200 samples follow the header. Behind the last 0.25,
    // which is 0x200000, there are zeros.
    EXPECT_THAT(Bytes(packet, 4 + 200 * 3 - 3, 6), testing::ElementsAre(0x20, 0, 0, 0, 0, 0));
    EXPECT_EQ(packet.data.size(), 2884u);
    EXPECT_FALSE(encoder.GetPacket(packet));
}

TEST(BluraySoundEncoder, RefusesWhatDiscsDontHave)
{
    BluraySoundEncoder encoder;
    EXPECT_FALSE(encoder.Open(44'100, 2));
    EXPECT_THAT(encoder.GetFailureReason(), testing::HasSubstr("96,000 Hz"));
}
