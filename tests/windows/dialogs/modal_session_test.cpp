/*
 * Runs modal sessions on an open window and checks that events are still handled while a task
 * steps or waits, and that a wait ends when its window does. Begin disables the menus and End
 * gives them back, also when two sessions share a window. What should happen during a wait is
 * posted or put on a timer beforehand, since the wait blocks the test itself.
 */
#include "foundation/threads/threaded_task.h"
#include "support/desktop.h"
#include "windows/dialogs/modal_session.h"
#include "windows/modal_menus.h"
#include "windows/test_window.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace {

class ModalSession : public testing::Test {
protected:
    ModalSession() { window.Open(); }

    TestWindow window;
};

TEST_F(ModalSession, HandlesEventsBetweenTheStepsOfATask)
{
    LModalSession session(window);
    session.Begin();
    EXPECT_TRUE(LMenusAreDisabled());
    int posted = 0;
    platform::post([&] { ++posted; });
    // Nothing else in this loop handles events. IsCancelled has to do it, or the posted function
    // would never run and the loop would not end.
    while (posted == 0)
        ASSERT_FALSE(session.IsCancelled());

    platform::post([&] { ++posted; });
    // False means that the time ran out without a cancellation. The function posted before must
    // have run during the wait.
    EXPECT_FALSE(session.Wait(10));
    EXPECT_EQ(posted, 2);

    session.End();
    // A session that has ended counts as cancelled, so a task that goes on asking will stop.
    EXPECT_TRUE(session.IsCancelled());
    EXPECT_FALSE(LMenusAreDisabled());
}

TEST_F(ModalSession, WaitsForSignalsAndDescriptors)
{
    LModalSession session(window);
    session.Begin();
    LSignalObject signal;
    EXPECT_EQ(session.WaitForSignal(signal, 1), LWaitResult::TimedOut);
    // The token is kept in a variable until the wait below is over.
    const platform::Token soon = platform::timer(10, [&] { signal.Set(); });
    EXPECT_EQ(session.WaitForSignalForever(signal), LWaitResult::Ready);
    // The signal stays set after a successful wait, so even a wait of no length finds it ready.
    EXPECT_EQ(session.WaitForSignal(signal, 0), LWaitResult::Ready);

    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    LPollSet set;
    set.Add(ends[0], POLLIN);
    // Nothing was written to the pipe, so its reading end isn't ready and the time runs out.
    EXPECT_EQ(session.WaitForPollSet(set, 1), LWaitResult::TimedOut);
    // The writing end of an empty pipe is ready at once. Its index tells it apart from the reading
    // end, which is still in the set.
    const size_t writable = set.Add(ends[1], POLLOUT);
    EXPECT_EQ(session.WaitForPollSetForever(set), LWaitResult::Ready);
    EXPECT_TRUE(set.IsReady(writable));
    close(ends[0]);
    close(ends[1]);
}

TEST_F(ModalSession, EndsAWaitWhenItsWindowCloses)
{
    LModalSession session(window);
    session.Begin();
    // Posted, so that the window closes during the wait and not before it.
    platform::post([&] { window.Close(); });
    LSignalObject never;
    EXPECT_EQ(session.WaitForSignalForever(never), LWaitResult::Cancelled);
    // Beginning on a closed window leaves the session cancelled, and must not disable menus that
    // nothing would enable again.
    session.Begin();
    EXPECT_TRUE(session.IsCancelled()) << "there is no window to run";
    EXPECT_FALSE(LMenusAreDisabled());
}

TEST_F(ModalSession, LivesBesideAnotherOneOnItsWindow)
{
    LModalSession first(window);
    LModalSession second(window);
    first.Begin();
    second.Begin();
    // The second session still runs, so the window stays modal and the menus stay disabled.
    first.End();
    EXPECT_TRUE(first.IsCancelled());
    EXPECT_FALSE(second.IsCancelled());
    EXPECT_EQ(platform::Application::shared().modalWindow(), window.GetNativeWindow());
    EXPECT_TRUE(LMenusAreDisabled());

    // Ending the same session twice must count once, or it would enable the menus under the second
    // one.
    first.End(); // again
    EXPECT_TRUE(LMenusAreDisabled());
    second.End();
    EXPECT_FALSE(LMenusAreDisabled());
}

// A dialog that runs a task inside its own modal run, and is closed meanwhile.
TEST_F(ModalSession, EndsWithTheModalRunOfItsWindow)
{
    TestWindow dialog;
    dialog.CreateDialogWindow(100, 100, nullptr);
    bool was_cancelled = false;
    dialog.on["ready"] = [&] {
        LModalSession session(dialog);
        session.Begin();
        // The dialog is closed by an event that the session's own wait handles, and the wait must
        // then return true.
        platform::post([&] { dialog.EndDialog(kCommandOK); });
        was_cancelled = session.WaitForCancel();
    };
    EXPECT_TRUE(dialog.RunModal(&window, LWindow::ShowAt::CentredOnParent));
    EXPECT_TRUE(was_cancelled);
}

TEST_F(ModalSession, KeepsThreadedTasksCompany)
{
    LModalSession session(window);
    session.Begin();
    int posted = 0;
    const LTaskResult result = LRunThreaded(session, [&](LTaskProgress& progress) {
        // The session handles this function while the task waits, which is why posted is 1 at the
        // end. The window closes only after that, and the task sees it as a cancellation.
        platform::post([&] { ++posted; });
        progress.Wait(30);
        platform::post([&] { window.Close(); });
        return progress.WaitForCancel() ? LTaskResult::Cancelled : LTaskResult::Done;
    });
    EXPECT_EQ(result, LTaskResult::Cancelled);
    EXPECT_EQ(posted, 1);
}

} // namespace
