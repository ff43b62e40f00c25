/*
 * Checks tasks that run in a thread of their own while the caller waits and passes on what they
 * report. A cancel either waits for the task to stop, as LRunThreaded does, or leaves it behind,
 * as LRunOrLeave does. The last test takes away the means to start threads and expects the work to
 * be done all the same.
 */
#include "foundation/threads/run_or_leave.h"
#include "foundation/threads/threaded_task.h"
#include "support/recording_progress.h"

#include <gmock/gmock.h>

#include <sys/resource.h>
#include <unistd.h>

using testing::Each;
using testing::ElementsAre;

namespace {

class Listener : public RecordingProgress {
public:
    void SetIndeterminate() override { SetText("indeterminate", 1); }
    void SetDeterminate() override { SetText("determinate", 1); }
};

} // namespace

TEST(ThreadedTaskThreads, AllThatATaskTellsIsPassedOn)
{
    for (uint32_t pause : {0, 250}) { // ends at once, or is heard of meanwhile
        Listener listener;
        const LTaskResult result = LRunThreaded(listener, [&](LTaskProgress& progress) {
            progress.SetText("Decoding", 0);
            progress.SetIndeterminate();
            progress.ShowError("one.mp3 is corrupt");
            progress.ShowError("two.mp3 is corrupt");
            progress.Wait(pause);
            progress.SetDeterminate();
            progress.SetProgress(0.5);
            return LTaskResult::Failed;
        });
        EXPECT_EQ(result, LTaskResult::Failed);
        // Every error must arrive, in order. For the texts only the first and the last are
        // checked, whatever the listener hears in between.
        EXPECT_THAT(listener.Errors(), ElementsAre("one.mp3 is corrupt", "two.mp3 is corrupt"));
        EXPECT_EQ(listener.Texts().front(), "0 Decoding");
        EXPECT_EQ(listener.Texts().back(), "1 determinate");
        EXPECT_THAT(listener.Fractions(), ElementsAre(0.5));
    }
}

TEST(ThreadedTaskThreads, ACancelSaysWhatIsWaitedFor)
{
    // This listener reports a cancel as soon as the caller waits for the task.
    struct : RecordingProgress {
        LWaitResult WaitForSignal(const LSignalObject&, uint32_t) override { return LWaitResult::Cancelled; }
    } progress;
    const LTaskResult result = LRunThreaded(progress,
        [](LTaskProgress& task) { return task.WaitForCancel() ? LTaskResult::Cancelled : LTaskResult::Failed; });
    // The result is the task's own: Cancelled shows that the request reached it and that the
    // caller waited for its answer.
    EXPECT_EQ(result, LTaskResult::Cancelled);
    EXPECT_THAT(progress.Texts(), ElementsAre("0 Waiting for the process to stop"));
}

TEST(ThreadedTaskThreads, ACancelLeavesATaskThatHangs)
{
    // Both signals are shared because the thread left behind still uses them after the call has
    // returned. Each lambda holds its own pointer.
    struct Folder {
        LSignalObject answers;
        LSignalObject has_gone;
    };
    const auto folder = std::make_shared<Folder>();
    CancellableTask task([folder](LTaskProgress& progress) {
        return LRunOrLeave(progress, [folder](LTaskProgress& thread) {
            thread.SetText("Opening", 0);
            folder->answers.Wait(kNoTimeLimit); // whatever the person wants
            folder->has_gone.Set();
            return LTaskResult::Done;
        });
    });
    EXPECT_FALSE(task.Finished().Wait(200));
    // The inner work can't end yet, as its signal is set only below. An end here shows that the
    // thread was left.
    EXPECT_TRUE(task.EndsWithin(5000));
    EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
    folder->answers.Set();
    // The thread left behind goes on and finishes its work once the folder answers.
    EXPECT_TRUE(folder->has_gone.Wait(5000));

    LNullTaskProgress progress;
    EXPECT_EQ(LRunOrLeave(progress, [](LTaskProgress&) { return LTaskResult::Failed; }), LTaskResult::Failed);
}

TEST(ThreadedTaskThreads, ATaskRunsAlsoWhenTheSystemGivesNoThread)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer needs files, too";
#endif
    rlimit files;
    getrlimit(RLIMIT_NOFILE, &files);
    // dup returns the lowest free descriptor. With that number as the limit, no further file can
    // be opened. The hard limit stays as it is, so the soft one can be raised again below.
    const int next = dup(0);
    close(next);
    const rlimit full = {.rlim_cur = rlim_t(next), .rlim_max = files.rlim_max}; // a thread needs some to be stopped
    setrlimit(RLIMIT_NOFILE, &full);
    int runs = 0;
    const auto task = [&runs](LTaskProgress&) {
        runs++;
        return LTaskResult::Done;
    };
    LNullTaskProgress progress;
    LNobody script;
    const LTaskResult results[] = {
        LRunThreaded(progress, task), LRunOrLeave(progress, task), LRunOrLeave(script, "Saving", task)};
    setrlimit(RLIMIT_NOFILE, &files);
    EXPECT_THAT(results, Each(LTaskResult::Done));
    // Each of the three calls ran the task once; none gave up or ran it twice.
    EXPECT_EQ(runs, 3);
}
