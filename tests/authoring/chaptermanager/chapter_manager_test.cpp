/*
 * Drives the chapter window and its dialog for a single time as a person would, with mouse, keys
 * and buttons, and compares the rows shown and the chapters left afterwards. A call that opens a
 * window returns when the window is closed, so what happens inside has to be handed to WhenModal
 * before that call; Manage and Expect wrap this order. Manage returns true after OK and false
 * after a cancel. The fixture opens a film of 20 seconds anew for each test.
 */
#include "authoring/chaptermanager/change_chapter_dialog.h"
#include "authoring/chaptermanager/chapter_manager.h"

#include "foundation/files/file.h"
#include "platform/ui/text_field.h"
#include "support/desktop.h"
#include "support/film.h"
#include "support/temporary_folder.h"
#include "windows/dialogs/during_modal.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// The number fields belong to the dialog for a single time, so their ids may overlap with those of
// the chapter window. They lie two apart: the text of the hours is 111 and that of the minutes
// 113, while the arrows of the seconds are 114.
enum : int32_t { kTimeline = 105, kList = 106, kPlay = 109, kToEnd = 111, kFirstNumber = 110 };
// Has to match the 20 seconds of the film that the constructor makes, as At() turns times into
// pixels with it.
constexpr int64_t kLength = 20'000;

class ChapterManager : public Test {
protected:
    ChapterManager()
    {
        setenv("ORVELLE_SOUND", (folder / "heard.wav").c_str(), 1);
        parent.Open();
        LPersonAtWindow person(parent);
        EXPECT_EQ(LOpenFilm(person, "Opening", MakeFilm(folder / "film.mkv", 20), film), LTaskResult::Done);
    }

    // Opens the window and does something there, which also closes it.
    bool Manage(std::vector<int64_t> times, std::function<void(platform::Window&, LWindow&)> act)
    {
        // Each call starts from a new list, so a test sees no chapters of an earlier call. The
        // window works on this member, which the test reads after the return.
        chapters = ChapterList(25);
        chapters.TakeTimes(std::move(times));
        WhenModal([&](platform::Window& native) { act(native, *LGetOwnerWindow(native.contentView())); });
        return RunChapterManager(parent.ContentView(), "Manage Video Chapters", film, kLength, chapters);
    }

    static std::string Rows(LWindow& window)
    {
        // Each row is followed by a space, also the last one, so exact comparisons need it at the
        // end.
        std::string rows;
        for (int32_t row = 0; row < window.ListGetRowCount(kList); row++)
            rows += window.ListGetRowText(kList, row) + " ";
        return rows;
    }

    // The middle of the timeline's lower part, where chapters are grabbed.
    static platform::Point At(LWindow& window, int64_t time, bool in_band = false)
    {
        // Time 0 falls on the first pixel and kLength on the last one, hence the width less 1. A
        // click 4 below the top moves the position; a press 20 below it grabs a chapter.
        const platform::Rect timeline = window.GetItem(kTimeline)->frame();
        return {timeline.x + double(time) * (timeline.width - 1) / kLength, timeline.y + (in_band ? 20 : 4)};
    }

    // What the next message says; it is answered with this button.
    void Expect(const std::string& text, const std::string& button, const std::function<void()>& act)
    {
        std::string said;
        // The texts are gathered before the button is pressed, since that closes the box. If no
        // box appears, the text stays empty and the comparison below fails.
        WhenModal([&](platform::Window& box) {
            for (const auto& view : box.contentView()->subviews())
                said += desktop::spokenName(*view) + "\n";
            Press(box, button);
        });
        act();
        EXPECT_THAT(said, HasSubstr(text));
    }

    // Presses OK in the message that follows a dialog. Between the two the window below them is modal for a moment.
    static void AnswerAbove(platform::Window& below)
    {
        // A handler serves one modal window. If that is the window below, it sets itself up again
        // and waits for the message.
        WhenModal([&](platform::Window& window) {
            if (&window == &below)
                AnswerAbove(below);
            else
                Press(window, "OK");
        });
    }

    // Declared first and so destroyed last: the film that is opened from a file in this folder is
    // gone before the folder is.
    const TemporaryFolder folder;
    TestWindow parent;
    LFilmToShow film;
    ChapterList chapters;
};

TEST_F(ChapterManager, SetsDragsAndDeletesChapters)
{
    EXPECT_TRUE(Manage({}, [&](platform::Window& native, LWindow& window) {
        EXPECT_EQ(Rows(window), "0:00:00.000 ");
        EXPECT_FALSE(FindButton(native.contentView(), "Delete")->isEnabled()) << "the film always begins with one";
        // The position is still 0, where a chapter lies already.
        Expect("too close", "OK", [&] { Press(native, "Add"); });

        for (const int64_t time : {5'000, 10'000, 15'000}) {
            desktop::click(native, At(window, time));
            Press(native, "Add");
        }
        EXPECT_EQ(window.ListGetRowCount(kList), 4);
        // The band is grabbed at the chapter of 10 seconds. The drop lands on a pixel and not
        // exactly on 12 seconds, so the checks accept 11.99 and later 50 ms on either side.
        desktop::press(native, At(window, 10'000, true));
        desktop::moveTo(native, At(window, 12'000, true));
        desktop::release(native, At(window, 12'000, true));
        EXPECT_THAT(Rows(window), HasSubstr("0:00:11.99")) << "at once";

        desktop::press(native, At(window, 0, true)); // the first one stays: this moves the position
        desktop::moveTo(native, At(window, 3'000, true));
        desktop::release(native, At(window, 3'000, true));
        window.ListSelectRow(kList, 1);
        // The list's selection has to be handled before the button acts on it.
        desktop::handleEvents();
        Press(native, "Delete");
        EXPECT_THAT(Rows(window), StartsWith("0:00:00.000 0:00:11.99"));
        Press(native, "OK");
    }));
    ASSERT_EQ(chapters.GetCount(), 3u);
    // Of 0, 5, 12 and 15 seconds, the row with 5 was deleted.
    EXPECT_NEAR(double(chapters.At(1)), 12'000, 50);
    EXPECT_NEAR(double(chapters.At(2)), 15'000, 50);
}

TEST_F(ChapterManager, AClickOnAChapterGoesThere)
{
    EXPECT_FALSE(Manage({0, 5'000, 9'000}, [&](platform::Window& native, LWindow& window) {
        // Clicks into the first cell of a row and returns what the timeline tells a screen reader
        // first, its position.
        const auto click_row = [&](int32_t row) {
            const LRectangle cell = window.ListGetCellRect(kList, row, 0);
            desktop::click(native, {double(cell.left + 20), double(cell.top + cell.bottom) / 2});
            return desktop::spokenItems(*window.GetItem(kTimeline)).at(0);
        };
        EXPECT_EQ(click_row(1), "Position: 0:00:05.000");
        // Moves the position away while row 1 stays selected. The next click on that row changes
        // no selection and still has to bring the position back.
        desktop::click(native, At(window, 15'000));
        EXPECT_EQ(click_row(1), "Position: 0:00:05.000") << "it was selected all the time";
        EXPECT_EQ(click_row(2), "Position: 0:00:09.000");
        desktop::click(native, At(window, 15'000));
        window.SetFocus(kList);
        desktop::pressKey(native, 0, platform::kCtrl); // Ctrl+A
        EXPECT_EQ(window.ListGetRowCount(kList), 4) << "it adds a chapter, also while the list has the keyboard";
        Expect("discard the changed chapters", "Discard", [&] { Press(native, "Cancel"); });
    }));
}

TEST_F(ChapterManager, IsUsedWithoutAMouse)
{
    EXPECT_TRUE(Manage({}, [&](platform::Window& native, LWindow& window) {
        // Leads far enough away from the chapter at 0 for a second one to be accepted.
        for (int step = 0; step < 8; step++)
            desktop::pressKey(native, platform::kKeyRight);
        desktop::pressKey(native, 0, platform::kCtrl); // Ctrl+A
        EXPECT_EQ(window.ListGetRowCount(kList), 2);
        desktop::pressKey(native, platform::kKeyReturn);
    }));
    EXPECT_EQ(chapters.GetCount(), 2u);
}

TEST_F(ChapterManager, TypesTimes)
{
    // Sets the seconds alone; the other numbers stay those of the chapter that is being changed,
    // so 5.000 becomes 7.000.
    const auto type_seconds = [](platform::Window& dialog, int32_t seconds) {
        LGetOwnerWindow(dialog.contentView())->UpDownSetValue(kFirstNumber + 4, seconds);
        Press(dialog, "OK");
    };
    EXPECT_FALSE(Manage({0, 5'000, 9'000}, [&](platform::Window& native, LWindow& window) {
        const auto change = [&](const std::function<void(platform::Window&)>& act) {
            window.ListSelectRow(kList, 1);
            desktop::handleEvents();
            WhenModal(act);
            Press(native, "Change...");
        };
        change([&](platform::Window& dialog) { type_seconds(dialog, 7); });
        EXPECT_EQ(Rows(window), "0:00:00.000 0:00:07.000 0:00:09.000 ");
        change([&](platform::Window& dialog) {
            // A time that is taken leaves the dialog open, so it has to be closed by Cancel.
            type_seconds(dialog, 9);
            EXPECT_TRUE(dialog.isVisible()) << "there is a chapter already";
            Press(dialog, "Cancel");
        });
        change([&](platform::Window& dialog) {
            // Has to be set up before OK is pressed: the dialog closes first, and the message
            // about 50 seconds in a film of 20 comes after it.
            AnswerAbove(native);
            type_seconds(dialog, 50);
        });
        EXPECT_EQ(Rows(window), "0:00:00.000 0:00:07.000 0:00:09.000 ") << "the film is shorter";
        // Escape asks the same as the Cancel button, and the Cancel in the question leads back to
        // the window.
        Expect("discard", "Cancel", [&] { desktop::pressKey(native, platform::kKeyEscape); });
        EXPECT_TRUE(native.isVisible());
        Expect("discard", "Discard", [&] { Press(native, "Cancel"); });
    }));
    // The row with 7 seconds was discarded together with the window.
    EXPECT_THAT(chapters.GetTimes(), ElementsAre(0, 5'000, 9'000));
}

TEST_F(ChapterManager, NinetyMinutesAreAnHourAndAHalf)
{
    constexpr int32_t kHours = kFirstNumber + 1, kMinutes = kFirstNumber + 3;
    WhenModal([](platform::Window& dialog) {
        LWindow& window = *LGetOwnerWindow(dialog.contentView());
        // The ids run 113, 115, 117, one for each name.
        for (int32_t id = kMinutes; const char* name : {"Minutes", "Seconds", "Milliseconds"}) {
            EXPECT_EQ(desktop::spokenName(*window.GetItem(id)), name);
            id += 2;
        }
        window.SetItemText(kHours, "30");
        Press(dialog, "OK"); // nothing happens: no film is so long
        EXPECT_EQ(window.GetItemText(kHours), "30") << "to be corrected";
        window.SetItemText(kHours, "0");
        window.SetItemText(kMinutes, "90");
        Press(dialog, "OK");
    });
    // The seconds were left alone, so the 5 of the starting time are added to the 90 minutes:
    // 5405000 ms.
    EXPECT_EQ(AskChapterTime(parent.ContentView(), 5'000, ChapterList(25)), 90 * 60'000 + 5'000);
}

TEST_F(ChapterManager, AsksBeforeChaptersAreLost)
{
    // 1'500 is too near to the chapter at 0, and 19'000 too near to the end at 20'000. These are
    // the two that Delete removes in the end.
    EXPECT_TRUE(Manage({0, 1'500, 8'000, 19'000}, [&](platform::Window& native, LWindow& window) {
        Expect("remove the 4 chapters", "Cancel", [&] { desktop::pressKey(native, 8, platform::kCtrl); }); // Ctrl+C
        EXPECT_EQ(window.ListGetRowCount(kList), 4);
        Expect("within 2 seconds", "Cancel", [&] { Press(native, "OK"); });
        EXPECT_TRUE(native.isVisible());
        WhenModal([&](platform::Window& question) {
            EXPECT_EQ(question.firstResponder(), FindButton(question.contentView(), "Delete"))
                << "Return presses it, so a screen reader has to name it";
            Press(question, "Delete");
        });
        Press(native, "OK");
    }));
    EXPECT_THAT(chapters.GetTimes(), ElementsAre(0, 8'000));
}

TEST_F(ChapterManager, ALookAtAFilmThatIsStillRenderedCostsNoChapters)
{
    // 30'000 lies behind the end of this film of 20 seconds, and OK hands it back unchanged.
    EXPECT_TRUE(Manage({0, 8'000, 30'000}, [](platform::Window& native, LWindow&) { Press(native, "OK"); }));
    EXPECT_THAT(chapters.GetTimes(), ElementsAre(0, 8'000, 30'000));
}

} // namespace
