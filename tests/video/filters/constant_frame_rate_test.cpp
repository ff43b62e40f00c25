/*
 * Checks the source that turns a film of any timing into one of constant frame rate: with steady
 * rates, gaps, seeks and a failing film. GreyFilm's pictures tell which second they show, so each
 * test can compare a picture with the time it is given. ReadAll drains a source into lists of
 * both.
 */
#include "video/filters/constant_frame_rate.h"

#include "support/grey_film.h"

#include <gtest/gtest.h>

namespace {

const LImageFormat kSmall(LPixelFormat::YUV420, 16, 16);

struct Output {
    std::vector<int64_t> times;
    std::vector<int> seconds; // that the pictures show
    int key_frames = 0;
};

Output ReadAll(const LVideoSource& source)
{
    Output output;
    LNullTaskProgress progress;
    for (LVideoFrame frame; source->ReadFrame(progress, frame, kNoTimeLimit);) {
        output.times.push_back(frame.GetTime());
        output.seconds.push_back(GreyFilm::SecondOf(frame.GetImage()));
        output.key_frames += frame.GetFlags() == LVideoFrame::kWantsKeyFrame;
    }
    return output;
}

} // namespace

TEST(ConstantFrameRate, ShowsEachSecondInItsTime)
{
    struct Case {
        double from, to;
        size_t frames;
    };
    // The film lasts 5 seconds, so the count follows from the target rate alone: 5 * 25 = 125, and
    // 5 * 30000 / 1001 = 149.85, which becomes 150.
    for (const Case& c : std::vector<Case>{
             {25, 25, 125},
             {25, 30, 150},
             {60, 30, 150},
             {24000.0 / 1001, 25, 125},
             {30000.0 / 1001, 30000.0 / 1001, 150},
             {24000.0 / 1001, 24000.0 / 1001, 120},
             {1, 25, 125},
             {25, 10, 50},
         }) {
        SCOPED_TRACE(testing::Message() << c.from << " to " << c.to);
        const Output output =
            ReadAll(CreateConstantFrameRateSource(LMakeVideoSource<GreyFilm>(kSmall, c.from, 5000), c.to));
        EXPECT_EQ(output.times.size(), c.frames);
        EXPECT_EQ(output.key_frames, 1);
        for (size_t i = 0; i < output.times.size(); i++) {
            // Each time is rounded from the frame's number, not added up, so errors don't grow: at
            // 30 per second 0, 33, 67, 100.
            EXPECT_EQ(output.times[i], std::lround(i * 1000 / c.to));
            // Up to a second is normal, since a picture tells only whole seconds; one frame of the
            // film comes on top. The 1 ms below zero leaves room for rounding.
            const int64_t behind = output.times[i] - 1000 * output.seconds[i];
            EXPECT_GE(behind, -1);
            EXPECT_LT(behind, 1000 + 1000 / c.from) << "at " << output.times[i];
        }
    }
}

// A recording with gaps, and one that was cut off after two seconds.
TEST(ConstantFrameRate, FillsGapsButNotWhatWasCutOff)
{
    const std::vector<int64_t> times = {0, 40, 1000, 1040, 4000};
    Output output = ReadAll(CreateConstantFrameRateSource(LMakeVideoSource<GreyFilm>(kSmall, times, 5000), 25));
    ASSERT_EQ(output.times.size(), 125u);
    // Frame 99 is at 3960 ms and still repeats the picture from 1040; frame 100 is at 4000, where
    // the next one begins.
    EXPECT_EQ(output.seconds[99], 1);
    EXPECT_EQ(output.seconds[100], 4);

    // The pictures end at 1960 ms though the film claims to last an hour. Filling that like a gap
    // would give 90,000 frames.
    std::vector<int64_t> cut(50);
    for (size_t i = 0; i < cut.size(); i++)
        cut[i] = 40 * i;
    output = ReadAll(CreateConstantFrameRateSource(LMakeVideoSource<GreyFilm>(kSmall, cut, 3600000), 25));
    EXPECT_LT(output.times.back(), 12000);
}

TEST(ConstantFrameRate, GoesWhereItIsSent)
{
    const LVideoSource source = CreateConstantFrameRateSource(LMakeVideoSource<GreyFilm>(kSmall, 30, 5000), 25);
    LNullTaskProgress progress;
    LVideoFrame frame;
    // Times go down to the 40 ms grid: 1999 gives 1960, which shows second 1. A seek behind the
    // end, as to 9000, gives the last frame at 4960.
    for (int64_t time : {3000, 0, 1999, 4999, 9000}) {
        SCOPED_TRACE(time);
        ASSERT_TRUE(source->Seek(time));
        ASSERT_TRUE(source->ReadFrame(progress, frame, kNoTimeLimit));
        EXPECT_EQ(frame.GetTime(), std::min<int64_t>(time, 4999) / 40 * 40);
        EXPECT_EQ(GreyFilm::SecondOf(frame.GetImage()), frame.GetTime() / 1000);
    }
}

TEST(VideoFilter, TellsWhyReadingFailed)
{
    const auto film = std::make_shared<GreyFilm>(kSmall, 25, 5000);
    film->FailAfter(30);
    const LVideoSource source = CreateConstantFrameRateSource(LVideoSource(film), 25);
    ReadAll(source);
    // The error and its reason belong to the film; the filter on top has to pass both on.
    EXPECT_EQ(source->GetError(), kVideoReadFailed);
    EXPECT_EQ(source->GetFailureReason(), "The stick is gone.");
}
