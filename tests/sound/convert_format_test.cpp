/*
 * Sends made-up sounds through the channel converter, the resampler and LConvertSoundFormat and
 * compares what comes out with sums and tones known beforehand. The sounds are functions of frame
 * and channel, so the wanted value can be told for a given place. ReadFrames moves a source's
 * position on, so a second read continues where the first ended, and several tests skip a
 * beginning that way. At the end, single steps and a chain of them go through CheckSoundSource.
 */
#include "sound/amplify.h"
#include "sound/channel_converter.h"
#include "sound/convert_format.h"
#include "sound/levels.h"
#include "sound/limiter.h"
#include "sound/resampler.h"
#include "support/memory_sound.h"
#include "support/sound_checks.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

constexpr float k = 0.70794576f; // -3 dB

// Channel n has the value of its bit, so that a sum tells what is in it.
float Bit(int64_t, int channel)
{
    return float(1 << channel);
}

// The default length suffices at the steepest ratio: 400000 frames from 192000 to 6000 become
// 12500, and LoudestInside reads 5500.
LSoundSource Resampled(int32_t from, int32_t to, MemorySound::Function sample, int64_t length = 400000)
{
    return LResamplerPlugin(to).CreateFilter(MakeSound(from, 1, length, std::move(sample)));
}

float LoudestInside(const LSoundSource& source)
{
    ReadFrames(source, 500); // where the tone begins, all frequencies are in it
    const std::vector<float> samples = ReadFrames(source, 5000);
    return LGetPeakLevel(samples.data(), 5000, 1);
}

} // namespace

TEST(ChannelConverter, MixesEveryLayout)
{
    struct Case {
        uint8_t from;
        uint8_t to;
        std::vector<float> frame;
    };
    // Channels 0, 1, 2, 3, 4 hold 1, 2, 4, 8, 16. From 6 to 2, the left side is 1 + (4 + 16) * k +
    // 8 / 2: its own, channels 2 and 4 at -3 dB, and half of channel 3. From 2 to 1, the two are
    // added and not averaged: 1 + 2 = 3.
    const std::vector<Case> cases = {
        {2, 1, {3}},
        {3, 1, {7}},
        {6, 1, {(1 + 2 + 8 + 48 * k) / 2 + 4 * k}},
        {8, 1, {(1 + 2 + 8 + 192 * 0.5f + 48 * k) / 2 + 4 * k}},
        {1, 2, {1, 1}},
        {4, 2, {2.5f, 5}},
        {5, 2, {1 + 12 * k, 2 + 20 * k}},
        {6, 2, {1 + 20 * k + 4, 2 + 36 * k + 4}},
        {8, 2, {1 + 20 * k + 36, 2 + 36 * k + 68}},
        {8, 6, {1, 2, 4, 8, 80 * k, 160 * k}},
        {3, 2, {1 + 4 * k, 2 + 4 * k}},
        {7, 2, {1 + 36 * k + 12, 2 + 68 * k + 12}},
        {2, 3, {1, 2, 1}},
    };
    for (const Case& c : cases) {
        const LSoundSource mixed = LChannelConverterPlugin(c.to).CreateFilter(MakeSound(44100, c.from, 20000, Bit));
        ASSERT_EQ(mixed->GetChannels(), c.to);
        const std::vector<float> samples = ReadFrames(mixed, 10001); // more than one block
        const std::vector<float> last(samples.end() - c.to, samples.end());
        EXPECT_THAT(last, Pointwise(FloatNear(1e-4f), c.frame)) << int(c.from) << " to " << int(c.to);
        EXPECT_EQ(mixed->GetPosition(), 10001);
    }
    const LSoundSource stereo = MakeSound(44100, 2, 10, Bit);
    // Where nothing is to convert, the input itself comes back.
    EXPECT_EQ(LChannelConverterPlugin(2).CreateFilter(stereo), stereo);
}

TEST(ChannelConverter, LoudMixesAreLimitedNotCut)
{
    for (int channels : {2, 5, 6, 8}) {
        const auto loud = [](int64_t, int) { return 0.9f; };
        for (int to : {1, 2}) {
            // Two channels of 0.9 make 1.8 in one. The mix has to state a higher peak than its
            // input, because the limiter hands on a source that states full scale and would leave
            // such sums as they are.
            const LSoundSource mixed =
                LConvertSoundFormat(MakeSound(44100, channels, 50000, loud, kSoundFullScale), 44100, to);
            const std::vector<float> samples = ReadFrames(LLimiterPlugin().CreateFilter(mixed), 40000);
            EXPECT_LE(LGetPeakLevel(samples.data(), 40000, to), 0.99997f) << channels << " to " << to;
        }
    }
}

TEST(Resampler, KeepsTonesAndTheirPlace)
{
    for (const auto& [from, to] : {std::pair(44100, 48000), {48000, 44100}, {8000, 44100}, {96000, 44100},
             {44100, 22050}, {11025, 48000}, {192000, 44100}, {44100, 44101}}) {
        const LSoundSource source = Resampled(from, to, Tone(1000, from));
        ReadFrames(source, 500);
        EXPECT_EQ(source->GetPosition(), 500);
        const std::vector<float> samples = ReadFrames(source, 2000);
        const MemorySound::Function wanted = Tone(1000, to);
        float largest = 0;
        // The wanted tone is taken at 500 + i, so a resampler that delays the sound fails as well
        // as one that bends it.
        for (int i = 0; i < 2000; i++)
            largest = std::max(largest, std::abs(samples[i] - wanted(500 + i, 0)));
        EXPECT_LT(largest, 0.003f) << from << " to " << to;
    }
}

TEST(Resampler, TakesAwayWhatTheNewRateCannotHold)
{
    for (const auto& [from, to] : {std::pair(48000, 44100), {96000, 44100}, {96000, 48000}, {192000, 44100},
             {44100, 22050}, {44100, 16000}, {44100, 8000}, {48000, 8000}, {192000, 6000}}) {
        for (double above : {1.0, 1.1, 1.5, 1.9}) {
            const double hertz = to / 2 * above;
            // The source can hold only tones below half its own rate. From 48000 to 44100, 22050
            // Hz is tried, but 22050 * 1.1 = 24255 Hz is left out, as it lies above 24000.
            if (hertz < from / 2)
                EXPECT_LT(LoudestInside(Resampled(from, to, Tone(hertz, from, 1))), 0.00398f) // -48 dB
                    << hertz << " Hz, " << from << " to " << to;
        }
    }
}

TEST(Resampler, KeepsWhatIsHeard)
{
    for (const int from : {48000, 88200, 96000, 176400, 192000})
        EXPECT_GT(LoudestInside(Resampled(from, 44100, Tone(16000, from, 1))), 0.89f) << from; // -1 dB
}

TEST(Resampler, CountsInItsOwnFrames)
{
    EXPECT_EQ(Resampled(44100, 22050, Bit, 44100)->GetLength(), 22050);
    // A hundred hours are 17280000000 frames, more than 32 bits hold, so lengths have to be
    // reckoned in 64.
    EXPECT_EQ(Resampled(48000, 44100, Bit, 48000 * 3600ll * 100)->GetLength(), 44100 * 3600ll * 100);
    const LSoundSource source = MakeSound(44100, 2, 10, Bit);
    EXPECT_EQ(LResamplerPlugin(44100).CreateFilter(source), source);
    EXPECT_EQ(LResamplerPlugin(44100).CreateFilter(LSoundSource(kSoundCorrupt))->GetError(), kSoundFailed);
}

TEST(Resampler, GoesOnAnywhereAsIfReadThrough)
{
    const auto noise = [](int64_t frame, int channel) { return float((frame * 7919 + channel * 31) % 1000) / 1000; };
    for (const auto& [from, to] : {std::pair(44100, 48000), {48000, 44100}, {48000, 8000}}) {
        const auto open = [&] { return LResamplerPlugin(to).CreateFilter(MakeSound(from, 2, 200000, noise)); };
        // Read in one go for comparison; 200000 frames from 48000 to 8000 become 33333, so these
        // 30000 lie within the sound.
        const std::vector<float> all = ReadFrames(open(), 30000);
        const LSoundSource source = open();
        for (int64_t frame : {20011, 0, 1, 12345, -50}) {
            source->Seek(frame);
            EXPECT_EQ(source->GetPosition(), frame);
            // Reads of 700 and 300 frames have to join without a seam. The comparison is exact, so
            // after a seek the filter must stand as if it had read all that comes before.
            std::vector<float> samples = ReadFrames(source, 700);
            const std::vector<float> more = ReadFrames(source, 300);
            samples.insert(samples.end(), more.begin(), more.end());
            EXPECT_EQ(source->GetPosition(), frame + 1000);
            const int64_t silent = frame < 0 ? -frame : 0; // but for what the filter spreads
            EXPECT_TRUE(std::equal(samples.begin() + silent * 2, samples.end(), all.begin() + (frame + silent) * 2))
                << frame << ", " << from << " to " << to;
        }
    }
}

TEST(ConvertSoundFormat, GivesRateAndChannels)
{
    const LSoundSource source = LConvertSoundFormat(MakeSound(48000, 6, 48000, Bit), 0, 2);
    EXPECT_EQ(source->GetSampleRate(), 44100);
    EXPECT_EQ(source->GetChannels(), 2);
    EXPECT_EQ(source->GetLength(), 44100);
}

TEST(ConvertSoundFormat, EveryStepIsASourceLikeOthers)
{
    // The stated peak of 16 keeps the limiter at work; it would return an input that states full
    // scale unchanged.
    const LSoundSource input = MakeSound(48000, 2, 40000, Tone(300, 48000), 16);
    const std::pair<const char*, LSoundSource> steps[] = {
        {"amplify", LAmplifyPlugin(2).CreateFilter(input)},
        {"limiter", LLimiterPlugin().CreateFilter(input)},
        {"mono", LChannelConverterPlugin(1).CreateFilter(input)},
        {"5.1", LChannelConverterPlugin(6).CreateFilter(input)},
        {"down", LResamplerPlugin(44100).CreateFilter(input)},
        {"up", LResamplerPlugin(96000).CreateFilter(input)},
        {"in two steps", LResamplerPlugin(11025).CreateFilter(input)},
        {"all", LLimiterPlugin().CreateFilter(LConvertSoundFormat(input, 44100, 1))},
    };
    for (const auto& [name, step] : steps) {
        SCOPED_TRACE(name);
        CheckSoundSource(step);
    }
}
