/*
 * Checks that a source which works ahead on several threads behaves like a plain one: frames come
 * in order, errors come after the good frames, a cancel ends it, and its threads go when it does.
 * Slow makes the work uneven or fails at a chosen time, and Stuck blocks until it is cancelled.
 * GreyFilm below them tells which second a picture shows.
 */
#include "video/filters/parallel_source.h"

#include "support/grey_film.h"
#include "support/recording_progress.h"
#include "video/filters/picture_filters.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace {

const LImageFormat kFilm(LPixelFormat::YUV420, 64, 48);

// A step that takes longer for some pictures than for others.
class Slow : public LPictureFilter {
public:
    Slow(const LVideoSource& source, int milliseconds, int64_t fails_at = -1)
        : LPictureFilter(source), m_milliseconds(milliseconds), m_fails_at(fails_at)
    {
    }
    LVideoError Change(LVideoFrame& frame) const override
    {
        // Frames at 0, 40, 80 and 120 ms take 0, 1, 2 and 0 times the given milliseconds. The one
        // at 120 can thus be ready before the one at 80, which puts the order to the test.
        std::this_thread::sleep_for(std::chrono::milliseconds(frame.GetTime() % 3 * m_milliseconds));
        return frame.GetTime() == m_fails_at ? kVideoFilterFailed : kVideoHealthy;
    }

private:
    const int m_milliseconds;
    const int64_t m_fails_at;
};

// A film on a drive that no longer answers, except to a cancel.
class Stuck : public LVideoSourceBase {
public:
    explicit Stuck(std::atomic<int>& readers) : m_readers(readers) { m_description.format = kFilm; }
    bool ReadFrame(LTaskProgress& progress, LVideoFrame&, uint32_t) override
    {
        // Counted up before the wait and down after it, so the number tells how many threads are
        // inside at the moment.
        m_readers++;
        progress.WaitForCancel();
        m_readers--;
        return false;
    }
    bool Seek(int64_t) override { return false; }

private:
    std::atomic<int>& m_readers;
};

} // namespace

TEST(ParallelSourceThreads, GiveAllFramesInOrder)
{
    const LVideoSource film = LMakeVideoSource<Slow>(LMakeVideoSource<GreyFilm>(kFilm, 25, 8000), 1);
    const LVideoSource source = MakeParallelSource(MakeResizeSource(film, 32, 32));
    LNullTaskProgress progress;
    // The second round stops in the middle, when later frames may already be in work. The third
    // shows that none of them turns up after the seek back to 0.
    for (int64_t start : {0, 3000, 0}) {
        ASSERT_TRUE(source->Seek(start));
        int64_t time = start;
        LVideoFrame frame;
        // Peeking must not take the frame: the read that follows has to give the same time. A
        // frame that is missing or out of order ends the loop early, and the check of the time
        // after it fails.
        while (source->PeekNextTime(progress, kNoTimeLimit) == time && time < 8000) {
            ASSERT_TRUE(source->ReadFrame(progress, frame, kNoTimeLimit));
            ASSERT_EQ(frame.GetTime(), time);
            ASSERT_EQ(GreyFilm::SecondOf(frame.GetImage()), time / 1000);
            ASSERT_EQ(frame.GetImage().GetWidth(), 32);
            time += 40;
            if (start == 3000 && time == 4000)
                break; // and the rest is thrown away
        }
        EXPECT_EQ(time, start == 3000 ? 4000 : 8000);
        EXPECT_TRUE(start == 3000 || !source->ReadFrame(progress, frame, kNoTimeLimit));
    }
    EXPECT_TRUE(source.IsValid());
}

TEST(ParallelSourceThreads, TellWhatWentWrong)
{
    LNullTaskProgress progress;
    LVideoFrame frame;
    const auto film = std::make_shared<GreyFilm>(kFilm, 25, 8000);
    film->FailAfter(50);
    const LVideoSource unreadable = MakeParallelSource(MakeResizeSource(LVideoSource(film), 32, 32));
    int count = 0;
    while (unreadable->ReadFrame(progress, frame, kNoTimeLimit))
        count++;
    // All 50 frames from before the failure have to arrive, even if a thread has met the error
    // long before they are read.
    EXPECT_EQ(count, 50);
    EXPECT_EQ(unreadable->GetError(), kVideoReadFailed);
    EXPECT_EQ(unreadable->GetFailureReason(), "The stick is gone.");

    // The film has a frame each 40 ms, so the one at 400 is the eleventh and ten come before it.
    // With 0 milliseconds Slow doesn't sleep.
    const LVideoSource broken =
        MakeParallelSource(LMakeVideoSource<Slow>(LMakeVideoSource<GreyFilm>(kFilm, 25, 8000), 0, 400));
    for (count = 0; broken->ReadFrame(progress, frame, kNoTimeLimit); count++)
        ;
    EXPECT_EQ(count, 10);
    EXPECT_EQ(broken->GetError(), kVideoFilterFailed);
}

TEST(ParallelSourceThreads, EndAtOnceWhenCancelled)
{
    std::atomic<int> readers = 0;
    CancellableTask task([&](LTaskProgress& progress) {
        // Made inside the task, so the source is destroyed before the task finishes. EndsWithin
        // therefore waits for its threads too, and no reader may be left afterwards.
        const LVideoSource source = MakeParallelSource(MakeResizeSource(LMakeVideoSource<Stuck>(readers), 32, 32));
        LVideoFrame frame;
        EXPECT_FALSE(source->ReadFrame(progress, frame, kNoTimeLimit));
        return LTaskResult::Cancelled;
    });
    // Cancelling before a thread is stuck in the film would not test that a blocked read is woken.
    while (readers == 0)
        std::this_thread::yield();
    EXPECT_TRUE(task.EndsWithin(2000)); // far more than it takes, for a busy machine
    EXPECT_EQ(readers, 0);
}

// Nobody reads on: the threads wait, and go with the source.
TEST(ParallelSourceThreads, WaitForTheirReader)
{
    LNullTaskProgress progress;
    LVideoFrame frame;
    const auto film = std::make_shared<GreyFilm>(kFilm, 25, 8000);
    {
        const LVideoSource source = MakeParallelSource(MakeResizeSource(LVideoSource(film), 32, 32));
        EXPECT_TRUE(source->ReadFrame(progress, frame, kNoTimeLimit));
        // Time for the threads to read ahead as far as they will.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    // Only the test still holds the film, so the source and whatever its threads held are gone.
    EXPECT_EQ(film.use_count(), 1);
    // Reading the film directly shows how far the threads got. A time below 1000 means that they
    // took at most 24 frames, the one read above included, and not the whole film.
    ASSERT_TRUE(film->ReadFrame(progress, frame, 0));
    EXPECT_LT(frame.GetTime(), 1000);
}
