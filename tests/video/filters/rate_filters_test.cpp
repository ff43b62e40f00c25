/*
 * Checks the two filters that thin out or fill up the frames of a film, using grey films whose
 * pictures tell which second they belong to. ReadAll drains a source until it ends and gathers the
 * times and the number of key frames, which the tests compare with lists worked out by hand.
 */
#include "video/filters/rate_filters.h"

#include "support/grey_film.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const LImageFormat kSmall(LPixelFormat::YUV420, 16, 16);

struct Output {
    std::vector<int64_t> times;
    int key_frames = 0;
};

// Also checks that each picture is shown in its second, or at most `late` after it.
Output ReadAll(const LVideoSource& source, int64_t late)
{
    Output output;
    LNullTaskProgress progress;
    for (LVideoFrame frame; source->ReadFrame(progress, frame, kNoTimeLimit);) {
        // A picture of second 3 shown at 3400 is 400 behind. Negative means that it came too
        // early.
        const int64_t behind = frame.GetTime() - 1000 * GreyFilm::SecondOf(frame.GetImage());
        EXPECT_TRUE(behind >= 0 && behind < 1000 + late) << "at " << frame.GetTime();
        output.times.push_back(frame.GetTime());
        output.key_frames += frame.GetFlags() == LVideoFrame::kWantsKeyFrame;
    }
    return output;
}

} // namespace

TEST(FrameRateLimit, LeavesOutFramesOfFastFilms)
{
    // The film has a frame every 40 ms, yet the output falls on steps of 100 ms, so a picture may
    // be shown up to 100 ms late.
    const Output output = ReadAll(MakeFrameRateLimitSource(LMakeVideoSource<GreyFilm>(kSmall, 25, 400), 10), 100);
    EXPECT_THAT(output.times, ElementsAre(0, 100, 200, 300));
    EXPECT_EQ(output.key_frames, 1);
    // A limit of 0 works as 30 frames per second here, 300 in ten seconds; a huge one lets all 600
    // through.
    EXPECT_EQ(
        ReadAll(MakeFrameRateLimitSource(LMakeVideoSource<GreyFilm>(kSmall, 60, 10000), 0), 40).times.size(), 300u);
    EXPECT_EQ(
        ReadAll(MakeFrameRateLimitSource(LMakeVideoSource<GreyFilm>(kSmall, 60, 10000), 2e6), 0).times.size(), 600u);
}

// Rounded periods would add up, and a film at its own rate would lose a frame every few seconds.
TEST(FrameRateLimit, TakesAllFramesOfFilmsAtItsRate)
{
    for (double rate : {24000.0 / 1001, 24.0, 25.0, 30000.0 / 1001, 50.0, 60000.0 / 1001, 60.0}) {
        SCOPED_TRACE(rate);
        const Output output =
            ReadAll(MakeFrameRateLimitSource(LMakeVideoSource<GreyFilm>(kSmall, rate, 20000), rate), 0);
        // The frame that starts before the end counts too: 20 * 23.976 = 479.52 gives 480 frames.
        ASSERT_EQ(output.times.size(), size_t(std::ceil(20 * rate)));
        for (size_t i = 0; i < output.times.size(); i++)
            EXPECT_NEAR(output.times[i], i * 1000 / rate, 1);
    }
}

TEST(MinimumFrameRate, RepeatsFramesOfSlowFilms)
{
    const auto fill = [](std::vector<int64_t> times, int64_t start, int64_t end) {
        return ReadAll(
            MakeMinimumFrameRateSource(LMakeVideoSource<GreyFilm>(kSmall, times, 600), start, end, 10), 1000);
    };
    // Repeats come 100 ms after the last frame shown, so the count starts anew at 350, and 650
    // would lie beyond the film's 600 ms. They carry no key frame flag.
    const Output output = fill({0, 350}, 0, 1000);
    EXPECT_THAT(output.times, ElementsAre(0, 100, 200, 300, 350, 450, 550));
    EXPECT_EQ(output.key_frames, 1);
    // Repeats stop after `end`: 200 is still filled, 300 is not. Frames of the film itself pass
    // outside the range too.
    EXPECT_THAT(fill({0, 350}, 0, 200).times, ElementsAre(0, 100, 200, 350));
    EXPECT_THAT(fill({0, 350}, 2000, 3000).times, ElementsAre(0, 350));
    EXPECT_THAT(fill({0, 50, 100, 150}, 0, 100).times, ElementsAre(0, 50, 100, 150));
}
