/*
 * Runs tasks behind progress dialogs and checks how they are cancelled, what is asked first and
 * what remains afterwards. Most tasks here play both parts: they post a press of Cancel and then
 * ask or wait through their progress object, during which the press is handled. Dialogs that guard
 * a disc put a question before they cancel, and WhenModal answers it. The task's own result is
 * what Run returns unless the dialog is refused or a late answer changes it. The last test needs
 * no window and feeds times and fractions to the estimate of the remaining time.
 */
#include "during_modal.h"
#include "foundation/system/unattended.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/progress_bar.h"
#include "windows/dialogs/percent_progress_dialog.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/modal_menus.h"
#include "windows/test_window.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;
using platform::Window;

namespace {

class ProgressDialog : public testing::Test {
protected:
    ProgressDialog() { window.Open(); }

    TestWindow window;
};

// A task that only asks whether it was cancelled keeps its window alive.
TEST_F(ProgressDialog, CancelsATaskThatOnlyAsks)
{
    LProgressDialog dialog("Adding Files");
    const LTaskResult result = dialog.Run(window.ContentView(), [&](LTaskProgress& progress) {
        EXPECT_EQ(dialog.GetNativeWindow()->title(), "Adding Files");
        EXPECT_EQ(dialog.GetNativeWindow()->parentWindow(), window.GetNativeWindow());
        EXPECT_TRUE(LMenusAreDisabled());
        progress.SetText("Looking into the folder", 0);
        progress.SetText("Music", 1);
        progress.SetProgress(0.5);
        EXPECT_EQ(dialog.GetItemText(101), "Looking into the folder");
        EXPECT_EQ(dialog.GetItemText(102), "Music");
        EXPECT_EQ(dynamic_cast<platform::ProgressBar&>(*dialog.GetItem(104)).value(), 50);

        platform::post([&] { Press(*dialog.GetNativeWindow(), "Cancel"); });
        // The loop is empty because asking is enough: IsCancelled handles the posted press that
        // ends it.
        while (!progress.IsCancelled()) {
        }
        EXPECT_TRUE(dialog.IsAlive()) << "the person sees the task wind down";
        // The dialog stays until the task returns, with its button disabled so that Cancel can't
        // be pressed twice.
        EXPECT_FALSE(dialog.GetItem(kCommandCancel)->isEnabled());
        return LTaskResult::Cancelled;
    });
    EXPECT_EQ(result, LTaskResult::Cancelled);
    EXPECT_FALSE(dialog.IsAlive());
    EXPECT_FALSE(LMenusAreDisabled());
    EXPECT_TRUE(window.IsActive());

    // This task reports whether it finds itself cancelled at the start, so Done shows that the
    // earlier cancellation was forgotten.
    const auto finish = [](LTaskProgress& progress) {
        return progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Done;
    };
    EXPECT_EQ(dialog.Run(window.ContentView(), finish), LTaskResult::Done) << "it can be run again";
}

// However the window is asked to go, a disc is only ruined by somebody who means it.
TEST_F(ProgressDialog, AsksBeforeItRuinsADisc)
{
    // The last two don't come from a key or a button but from calls in the program, and must lead
    // to the same question.
    const std::vector<std::pair<const char*, std::function<void(LPercentProgressDialog&)>>> ways = {
        {"Cancel", [](auto& dialog) { Press(*dialog.GetNativeWindow(), "Cancel"); }},
        {"Escape", [](auto& dialog) { desktop::pressKey(*dialog.GetNativeWindow(), platform::kKeyEscape); }},
        {"a request to close", [](auto& dialog) { dialog.Close(); }},
        {"the end of the dialog", [](auto& dialog) { dialog.EndDialog(kCommandOK); }},
    };
    for (const auto& [name, ask] : ways) {
        for (const bool means_it : {false, true}) {
            SCOPED_TRACE(name);
            LPercentProgressDialog dialog("Writing the Disc", "The disc can't be used after that.");
            dialog.Run(window.ContentView(), [&, &ask = ask](LTaskProgress& progress) {
                std::atomic<bool> is_answered = false;
                // This has to come before the press is posted. WhenModal remembers the window that
                // is modal now, the progress dialog, and acts on the next different one; set
                // later, it could take the question for the old window.
                WhenModal([&](Window& box) {
                    Press(box, means_it ? "Abort Anyway" : "Continue");
                    is_answered = true;
                });
                platform::post([&] { ask(dialog); });
                for (int i = 0; i < 3000 && !is_answered; i++) // far more than it takes, for a busy machine
                    progress.Wait(10);
                // True only when the person chose to abort. After Continue the task goes on, and
                // the button can be pressed again.
                EXPECT_EQ(progress.Wait(50), means_it);
                EXPECT_EQ(dialog.GetItem(kCommandCancel)->isEnabled(), !means_it);
                return LTaskResult::Done;
            });
        }
    }
}

TEST_F(ProgressDialog, AsksNothingWhileNothingCanBeRuined)
{
    for (const bool is_writing : {false, true}) {
        // The third argument is asked whether there is anything to ruin at the moment. The dialog
        // puts its question only while it says true.
        LPercentProgressDialog dialog(
            "Burn", "The disc can't be used after that.", [is_writing] { return is_writing; });
        dialog.Run(window.ContentView(), [&](LTaskProgress& progress) {
            WhenModal([](Window& box) { Press(box, "Continue"); });
            platform::post([&] { Press(*dialog.GetNativeWindow(), "Cancel"); });
            // While nothing is being written, Cancel works at once and the wait gives true.
            // Otherwise the question comes, is answered with Continue, and the wait runs out.
            EXPECT_EQ(progress.Wait(200), !is_writing);
            return LTaskResult::Done;
        });
        // WhenModal has a single timer, so setting it again drops the one that still waits to
        // press Continue and would do so in some later box.
        WhenModal([](Window&) {}); // forgets the question that did not come
    }
}

TEST_F(ProgressDialog, IsNotCancelledByWhatIsStillBeingTyped)
{
    LCancellableProgressDialog dialog("Writing the Disc", "The disc can't be used after that.");
    const auto press = [](Window& native, uint16_t key) { desktop::pressKey(native, key); };
    dialog.Run(window.ContentView(), [&](LTaskProgress& progress) {
        // Return and Space must not reach Cancel when the dialog has just opened, as somebody may
        // still be typing in another window.
        press(*dialog.GetNativeWindow(), platform::kKeyReturn);
        press(*dialog.GetNativeWindow(), platform::kKeySpace);
        EXPECT_FALSE(progress.IsCancelled());
        // In the question, both keys choose to go on. The dialog must be active again afterwards,
        // or the next key would not reach it.
        for (const uint16_t key : {platform::kKeyReturn, platform::kKeyEscape}) {
            WhenModal([&](Window& box) { press(box, key); });
            press(*dialog.GetNativeWindow(), platform::kKeyEscape);
            EXPECT_FALSE(progress.Wait(100));
            EXPECT_TRUE(dialog.IsActive());
        }
        // Tab moves the keyboard to Cancel, and now Space does press it. Only the button that is
        // chosen on purpose then aborts.
        press(*dialog.GetNativeWindow(), platform::kKeyTab);
        WhenModal([&](Window& box) { Press(box, "Abort Anyway"); });
        press(*dialog.GetNativeWindow(), platform::kKeySpace);
        // The wait ends as soon as the answer cancels the task; 5000 is only the limit.
        EXPECT_TRUE(progress.Wait(5000));
        return LTaskResult::Done;
    });
}

TEST_F(ProgressDialog, AsksNoLongerWhenTheWorkIsDone)
{
    LCancellableProgressDialog dialog("Writing the Disc", "The disc can't be used after that.");
    dialog.Run(window.ContentView(), [&](LTaskProgress& progress) {
        // The question is noted but never answered. The pointer serves only as a sign that it has
        // come, since the box is gone when Run returns.
        Window* question = nullptr;
        WhenModal([&](Window& box) { question = &box; });
        platform::post([&] { Press(*dialog.GetNativeWindow(), "Cancel"); });
        while (!question && !progress.Wait(10)) {
        }
        EXPECT_FALSE(progress.IsCancelled()) << "it goes on meanwhile";
        return LTaskResult::Done;
    });
    // The one window left is the test's own: dialog and question have both been closed.
    EXPECT_EQ(platform::Application::shared().windows().size(), 1u);
    EXPECT_EQ(platform::Application::shared().modalWindow(), nullptr);
    EXPECT_FALSE(LMenusAreDisabled());
}

// Who is still asked whether to stop has no disc written meanwhile.
TEST_F(ProgressDialog, WaitsForTheAnswerBeforeADiscIsWritten)
{
    for (const auto& [button, expected] :
        {std::pair("Continue", LTaskResult::Done), {"Abort Anyway", LTaskResult::Cancelled}}) {
        // Declared outside the task, because the press posted at its end may run after the task
        // has returned.
        Window* question = nullptr;
        const auto encode = [&](LTaskProgress& progress) {
            WhenModal([&](Window& box) { question = &box; });
            // The dialog is made inside Watch and can't be named here, so it is found as the modal
            // window when the function runs.
            platform::post([] { Press(*platform::Application::shared().modalWindow(), "Cancel"); });
            while (!question && !progress.Wait(10)) {
            }
            // The task says Done with the question still open. Watch has to wait for the answer,
            // which decides: Continue keeps Done, and Abort Anyway makes it Cancelled.
            platform::post([&] { Press(*question, button); });
            return LTaskResult::Done;
        };
        LPersonAtWindow person(window);
        EXPECT_EQ(person.Watch({.title = "Encoding", .run = encode, .stop_question = "Stop?", .is_for_disc = true}),
            expected);
    }
}

TEST_F(ProgressDialog, IgnoresTheWindowManagersWishToClose)
{
    LProgressDialog dialog("Adding Files");
    // Without Run the dialog is shown and hidden by hand, and the test itself does the asking.
    ASSERT_TRUE(dialog.ShowProgress(window.ContentView()));
    desktop::requestClose(*dialog.GetNativeWindow());
    EXPECT_FALSE(dialog.IsCancelled());
    dialog.Hide();
}

TEST_F(ProgressDialog, ShowsErrorsAndGoesOn)
{
    LProgressDialog dialog("Adding Files");
    ASSERT_TRUE(dialog.ShowProgress(window.ContentView()));
    // The error box belongs to the progress dialog and not to the window behind it. ShowErrorF
    // blocks until it is answered, so the answer is prepared first.
    WhenModal([&](Window& box) {
        EXPECT_EQ(box.parentWindow(), dialog.GetNativeWindow());
        Press(box, "Continue");
    });
    dialog.ShowErrorF("%s can't be read: %s", "song.wav", "Permission denied");
    EXPECT_FALSE(dialog.IsCancelled());
}

TEST_F(ProgressDialog, PlainOnesCloseAtOnce)
{
    {
        LPlainProgressDialog dialog("Deleting Files");
        ASSERT_TRUE(dialog.ShowProgress(nullptr));
        platform::post([&] { Press(*dialog.GetNativeWindow(), "Cancel"); });
        // There is no task to wind down, so this kind is gone as soon as it is cancelled. It is
        // then shown again, to be destroyed while it is open.
        EXPECT_TRUE(dialog.WaitForCancel());
        EXPECT_FALSE(dialog.IsAlive());
        ASSERT_TRUE(dialog.ShowProgress(nullptr));
    }
    EXPECT_FALSE(LMenusAreDisabled()) << "nothing stays behind when it goes out of scope";
    EXPECT_EQ(platform::Application::shared().windows().size(), 1u);
}

TEST_F(ProgressDialog, IsRefusedWhileItsParentIsBeingFitted)
{
    window.SetResizeIdle(false);
    LProgressDialog dialog("Adding Files");
    // The task could only return Done, so Failed is the refusal of Run itself.
    EXPECT_EQ(dialog.Run(window.ContentView(), [](LTaskProgress&) { return LTaskResult::Done; }), LTaskResult::Failed);
}

TEST_F(ProgressDialog, OutlivesItsParent)
{
    LProgressDialog dialog("Adding Files");
    dialog.Run(window.ContentView(), [&](LTaskProgress& progress) {
        // The parent goes in the middle of the task. Setting a text and handling events afterwards
        // must not touch it.
        window.Destroy();
        progress.SetText("Still here", 0);
        progress.Wait(1);
        return LTaskResult::Done;
    });
}

// A script has no use for a window, and nobody who could press its buttons.
TEST_F(ProgressDialog, RunsWithoutAWindowWhenNobodyIsThere)
{
    LSetUnattended(true);
    LPercentProgressDialog dialog("Writing the Disc", "Stop?");
    int posted = 0;
    const LTaskResult result = dialog.Run(window.ContentView(), [&](LTaskProgress& progress) {
        progress.SetText("Writing", 0);
        progress.SetProgress(0.5);
        platform::post([&] { ++posted; });
        EXPECT_FALSE(progress.IsCancelled());
        // Posted functions run during a wait even without a window, which is why posted is 1
        // below.
        EXPECT_FALSE(progress.Wait(1));
        return LTaskResult::Done;
    });
    // Turned back before the checks, so that the tests after this one get their windows again.
    LSetUnattended(false);
    EXPECT_EQ(result, LTaskResult::Done);
    EXPECT_EQ(posted, 1);
    EXPECT_EQ(platform::Application::shared().windows().size(), 1u);
}

TEST(RemainingTime, IsEstimatedFromTheProgress)
{
    const LRemainingTime::Clock::time_point start;
    struct Case {
        const char* name;
        double seconds;
        double fraction;
        std::optional<std::string> left; // none: the line stays as it is
    };
    // One object goes through all rows, and what it tells depends on what it told before, so the
    // order of the rows matters.
    LRemainingTime remaining(start);
    // The time left is the time so far, times what is missing, divided by what is done: 40 seconds
    // at 0.8 leave 40 * 0.2 / 0.8 = 10. At 11 seconds and 0.4 it would be 16.5, but such a small
    // rise keeps the 10. The last row fits a count from 4001: 10 seconds for a quarter leave 30,
    // whereas from 4000 it would be 33.
    for (const Case& c : std::vector<Case>{
             {"too early to tell", 0.9, 0.01, {}},
             {"half", 10, 0.5, "50% Complete, Estimated Time Remaining: 00:00:10"},
             {"too soon after that", 10.5, 0.9, {}},
             {"a small rise is not shown", 11, 0.4, "40% Complete, Estimated Time Remaining: 00:00:10"},
             {"a large one is", 30, 0.5, "50% Complete, Estimated Time Remaining: 00:00:30"},
             {"a fall is shown at once", 40, 0.8, "80% Complete, Estimated Time Remaining: 00:00:10"},
             {"hours", 3725, 0.5, "50% Complete, Estimated Time Remaining: 01:02:05"},
             {"the end, however soon", 3725.1, 1, "100% Complete, Estimated Time Remaining: 00:00:00"},
             {"the next step begins", 4000, 0, ""},
             {"and has nothing to tell yet", 4001, 0.001, {}},
             {"and is measured for itself", 4011, 0.25, "25% Complete, Estimated Time Remaining: 00:00:30"},
         }) {
        SCOPED_TRACE(c.name);
        // The product is a duration in floating point, which a time point of the clock doesn't
        // take without rounding: 3725.1 becomes 3725100 milliseconds.
        const auto now = start + std::chrono::round<std::chrono::milliseconds>(c.seconds * 1s);
        // An empty text clears the line, while no text at all leaves the old one standing.
        EXPECT_EQ(remaining.Tell(c.fraction, now), c.left);
    }
}

} // namespace
