/*
 * Writes sound in uneven pieces to FFmpegAudioEncoder and collects its packets, then opens it with
 * settings that must fail.
 */
#include "media/encoders/ffmpeg_audio_encoder.h"

#include <gtest/gtest.h>

TEST(FFmpegAudioEncoder, MakesAC3OfAllSamples)
{
    FFmpegAudioEncoder encoder;
    ASSERT_TRUE(encoder.Open("ac3", {48000, 2, 192000})) << encoder.GetFailureReason();
    const std::vector<float> samples(5000 * 2, 0.1f);
    EncodedPacket packet;
    std::vector<int64_t> times;
    const auto take = [&] {
        while (encoder.GetPacket(packet)) {
            times.push_back(packet.pts);
            // A frame of AC-3 has 1536 samples, 32 ms at 48 kHz; at 192,000 bits a second these
            // are 768 bytes.
            EXPECT_EQ(packet.data.size(), 768u);
            EXPECT_EQ(packet.timeBase, (LRational{1, 48000}));
        }
    };
    EXPECT_TRUE(encoder.Write(samples.data(), 1000));
    take();
    EXPECT_TRUE(times.empty());
    EXPECT_TRUE(encoder.Write(samples.data(), 4000));
    take();
    EXPECT_TRUE(encoder.Flush());
    take();
    EXPECT_FALSE(encoder.Write(samples.data(), 1));
    // The encoder starts 256 samples early and goes on in steps of 1536. 256 + 5000 samples need
    // four frames, the last of which is filled up.
    EXPECT_EQ(times, (std::vector<int64_t>{-256, 1280, 2816, 4352}));
    EXPECT_EQ(encoder.GetFailureReason(), "");
}

TEST(FFmpegAudioEncoder, TellsWhyItDoesNotOpen)
{
    for (const auto& [name, rate] : {std::pair("ac3", 12345), std::pair("no such", 48000)}) {
        FFmpegAudioEncoder encoder;
        EXPECT_FALSE(encoder.Open(name, {rate, 2, 192000}));
        EXPECT_NE(encoder.GetFailureReason().find(name), std::string::npos);
        const float sample = 0;
        EncodedPacket packet;
        // After a failed Open, calls must fail, too, instead of reaching a codec that isn't there.
        EXPECT_FALSE(encoder.Write(&sample, 1) || encoder.Flush() || encoder.GetPacket(packet));
    }
}
