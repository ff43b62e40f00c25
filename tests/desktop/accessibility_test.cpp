/*
 * Checks what assistive programs are told by real windows on an X display, and what their actions
 * do there. Some tests run a Python script on a worker thread, which reads the open window over
 * the accessibility bus and presses the controls it is given by name, while the window goes on
 * handling events. Others collect the announcements that a callback causes and compare them in
 * order. A third group starts a process that holds back keys, then sends keys and clicks with
 * xdotool to see that they keep their order. These need the keyboard focus, which they assert
 * first, and a message bus that is started once for the whole run.
 */
#include "controls/info_bar.h"
#include "controls/tabbed_tool_bar.h"
#include "films/preview/timeline_control.h"
#include "foundation/threads/threaded_task.h"
#include "pressed_keys.h"
#include "support/command.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"
#include "windows/controls/gallery.h"
#include "windows/dialogs/open_message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/file_panels.h"
#include "windows/menus/menu.h"
#include "windows/mouse_handler.h"
#include "x_server.h"

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>

namespace {

class SessionBus : public testing::Environment {
public:
    void SetUp() override
    {
        // The daemon prints its address and then its process id, and the extraction splits them at
        // the white space. With --fork the command returns at once and leaves the daemon running.
        std::string address;
        std::istringstream(OutputOf("dbus-daemon --session --fork --print-address=1 --print-pid=1 2>/dev/null")) >>
            address >> m_daemon;
        // Without a daemon the output is empty, both extractions fail and the id stays 0. The
        // assertion then returns before the environment is changed.
        ASSERT_GT(m_daemon, 0);
        // The last argument replaces an address inherited from the desktop. Processes started
        // later inherit the new one, so the Python scripts meet the windows on the same bus.
        setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
        setenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1", 1);
    }

    void TearDown() override
    {
        // kill() with 0 would signal the whole process group, this program included.
        if (m_daemon > 0)
            kill(m_daemon, SIGTERM);
    }

private:
    pid_t m_daemon = 0;
};

// The initialiser registers the environment before main() runs the tests. GoogleTest takes
// ownership of the object, so it must not be deleted here.
[[maybe_unused]] const auto* const bus_for_all = testing::AddGlobalTestEnvironment(new SessionBus);

TEST(Accessibility, AScreenReaderReadsTheProgressAndCancels)
{
    LProgressDialog dialog("Writing the Disc");
    std::string seen;
    // The script has to run on the worker: the dialog answers its questions and takes its press of
    // Cancel on the thread that called Run(), which must stay free for that.
    const LTaskResult result = dialog.Run(nullptr, [&](LTaskProgress& progress) {
        progress.SetText("Writing the image", 0);
        progress.SetText("Holiday.iso", 1);
        return LRunThreaded(progress, [&](LTaskProgress& thread) {
            seen = OutputOf("/usr/bin/python3 " TEST_DATA "/accessible_window.py Cancel");
            // The script has already pressed Cancel when this is reached. If the press had no
            // effect the task doesn't end as Cancelled, and the comparison below fails.
            return thread.WaitForCancel() ? LTaskResult::Cancelled : LTaskResult::Done;
        });
    });
    EXPECT_EQ(result, LTaskResult::Cancelled);
    for (const char* line :
        {"dialog: Writing the Disc", "label: Writing the image", "label: Holiday.iso", "progress bar"})
        EXPECT_THAT(seen, testing::HasSubstr(line));
}

TEST(Accessibility, AScreenReaderNamesEveryControlAndPressesIt)
{
    Gallery window;
    window.Open(700, 560);
    LModalSession session(window);
    session.Begin();
    std::string seen;
    // The worker writes to a string of this function by reference, which is read again after
    // LRunThreaded() has returned. The names with spaces are in single quotes because the command
    // goes through a shell.
    LRunThreaded(session, [&seen](LTaskProgress&) {
        seen = OutputOf("/usr/bin/python3 " TEST_DATA "/accessible_window.py 'Verify the disc after writing' "
                        "'Track at once' 'More about discs' 'Add files' Options Bold 'Copy a disc' Help");
        return LTaskResult::Done;
    });
    for (const char* line : {"text: Disc name:", "password text: Password:", "text: Copies:", "spin button: Copies:",
             "combo box: Bit rate:", "text: Bit rate:", "slider: Volume:", "progress bar: Progress:", "page tab: Audio",
             "combo box: Maximum (Maximum)", "text: Comment:", "panel: Recorder",
             "check box: Verify the disc after writing", "radio button: Track at once", "link: More about discs",
             "push button: Copy a disc"})
        EXPECT_THAT(seen, testing::HasSubstr(line));
    // The script can end while a press is still on its way, so the count is waited for. Exactly
    // one is expected: a press that arrived twice would fail as well.
    EXPECT_TRUE(desktop::waitUntil([&window] { return window.Count("help") == 1; }));
    for (const int32_t id : {Gallery::kCheck, Gallery::kRadio2, Gallery::kLink, Gallery::kCoolText, Gallery::kCool,
             Gallery::kCheckButton, Gallery::kCommandLink})
        EXPECT_THAT(window.commands, testing::Contains(id));
    // A press must change the state as well as send the command: the choice moves to the second
    // radio button and leaves the first.
    EXPECT_TRUE(window.GetItemCheck(Gallery::kRadio2));
    EXPECT_FALSE(window.GetItemCheck(Gallery::kRadio1));
}

// As with the mouse and the keys. A second disc could be begun while the first was written.
TEST(Accessibility, AssistiveProgramsPressNothingBehindAnOpenDialog)
{
    constexpr int32_t kEject = 110, kRemoveAll = 990;
    static constexpr LToolBarItem kItems[] = {{LToolBarItem::Style::Button, kRemoveAll, 389, "Remove All"}};
    static constexpr LToolBarTab kTabs[] = {{"Songs", 4000, kItems}};
    Gallery window;
    window.Open(700, 560);
    LTabbedToolBar tool_bar;
    tool_bar.Create(window, kTabs, {});
    tool_bar.Layout(0, 700);
    TestWindow dialog;
    // Open() runs this handler, so it has to be set before.
    dialog.on["init"] = [&] { dialog.CreatePushButtonAt(kEject, "Eject the disc", 0, 0, 100, 21); };
    dialog.Open();
    // The session belongs to the dialog. The gallery and its tool bar were opened before it and
    // are what must not react.
    LModalSession session(dialog);
    session.Begin();
    // Remembered because a check box could change its mark without sending a command, which the
    // list of commands wouldn't show.
    const bool was_checked = window.GetItemCheck(Gallery::kCheck);
    LRunThreaded(session, [](LTaskProgress&) {
        OutputOf("/usr/bin/python3 " TEST_DATA "/accessible_window.py 'Verify the disc after writing' "
                 "'More about discs' 'Add files' Options Bold 'Copy a disc' 'Remove All' 'Eject the disc'");
        return LTaskResult::Done;
    });
    // The counter-check: the button in the dialog is pressed by the same script, so the silence of
    // the others isn't due to a script that reached nothing.
    EXPECT_TRUE(desktop::waitUntil([&] { return std::ranges::count(dialog.commands, kEject) == 1; }));
    for (const int32_t id : {Gallery::kCheck, Gallery::kLink, Gallery::kCoolText, Gallery::kCool, Gallery::kCheckButton,
             Gallery::kCommandLink})
        EXPECT_THAT(window.commands, testing::Not(testing::Contains(id)));
    EXPECT_THAT(window.commands, testing::Not(testing::Contains(kRemoveAll)));
    EXPECT_EQ(window.GetItemCheck(Gallery::kCheck), was_checked);
}

TEST(Accessibility, AScreenReaderHearsOfANewToolTip)
{
    constexpr int32_t kBurn = 110;
    TestWindow window;
    window.on["init"] = [&] { window.CreatePushButtonAt(kBurn, "Burn", 0, 0, 100, 21); };
    window.Open();
    // Both tips are set in one go and both must be heard, in order. Tool tips aren't held back as
    // a running text is in a later test.
    EXPECT_THAT(desktop::changesHeard([&] {
        for (const char* tip : {"Burn to MP3 CD", "Burn to MP3 DVD"})
            window.SetItemToolTip(kBurn, tip, {});
    }),
        testing::ElementsAre("Burn to MP3 CD", "Burn to MP3 DVD"));
}

TEST(Accessibility, AScreenReaderHearsOfANewTitle)
{
    TestWindow window;
    window.Open();
    EXPECT_THAT(desktop::changesHeard([&] { window.SetTitle("Holiday.ovp"); }), testing::ElementsAre("Holiday.ovp"));
}

// The drive to burn in was changed without a word.
TEST(Accessibility, AScreenReaderHearsWhatTheKeysChooseInAClosedList)
{
    Gallery window;
    window.Open(700, 560);
    window.SetFocus(Gallery::kList);
    // xdotool sends its keys to whichever window has the keyboard. Without the focus they would
    // land elsewhere, so the test stops here.
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const std::string second = "16x (22,160 kB/s)";
    EXPECT_THAT(desktop::changesHeard([&] {
        // xdotool returns before the window has handled the key. The wait is inside the callback
        // so that the change still falls in the time in which announcements are collected.
        ask("xdotool key Down");
        EXPECT_TRUE(desktop::waitUntil([&] { return window.PullDownGetSelection(Gallery::kList) == 1; }));
    }),
        testing::ElementsAre(second, second)); // the list's new description, and the entry, which alone is read aloud
}

// A window with a list of equal rows above a button, so that the focus can go from one to the
// other. It opens itself, and the list has the focus once it is constructed.
class SongList : public TestWindow {
public:
    static constexpr int32_t kSongs = 110, kPlay = 111;

    explicit SongList(int count)
    {
        static constexpr LVColDynamicGlobal kColumns[] = {{"Title", 200}, {nullptr}};
        // The count is copied because the handler stays stored after the constructor's argument is
        // gone. It must be set before Open(), since SetFocus() below needs the list that it
        // creates.
        on["init"] = [this, count] {
            CreateListViewAt(kSongs, {}, 0, 0, 300, 100);
            ListSetColumns(kSongs, kColumns);
            for (int i = 0; i < count; ++i)
                ListAddRow(kSongs, "Song");
            CreatePushButtonAt(kPlay, "Play", 0, 100, 100, 21);
        };
        Open();
        SetFocus(kSongs);
    }
};

// Whoever had added one song heard nothing of it, whatever the key.
TEST(Accessibility, AScreenReaderHearsTheRowWhenTheKeyboardComesToAList)
{
    SongList window(1);
    // The constructor left the focus on the list. It has to go away first, or coming to the list
    // would be no change.
    window.SetFocus(SongList::kPlay);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    EXPECT_THAT(desktop::changesHeard([&] {
        window.SetFocus(SongList::kSongs);
        // Handles what the change of focus has queued while announcements are still being
        // collected.
        desktop::handleEvents();
    }),
        testing::ElementsAre("Song", "", "Song")); // the list says more than a row that comes before it
}

// Whoever came back to the window saw other rows than before.
TEST(Accessibility, AListStaysWhereItWasScrolled)
{
    // Fifty rows don't fit into a list 100 high, so there is something to scroll.
    SongList window(50);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    // The top of the first row serves as the measure of scrolling: it gets smaller as the list
    // moves down.
    const int32_t at_first = window.ListGetCellRect(SongList::kSongs, 0, 0).top;
    desktop::turnWheel(*window.GetNativeWindow(), {50, 50}, -5);
    const int32_t scrolled = window.ListGetCellRect(SongList::kSongs, 0, 0).top;
    // If the wheel had moved nothing, the comparison at the end would hold without proving
    // anything.
    ASSERT_LT(scrolled, at_first);
    // What is heard is dropped here. The focus leaves the list and comes back while announcements
    // are collected, and the position must survive that.
    desktop::changesHeard([&] {
        window.SetFocus(SongList::kPlay);
        window.SetFocus(SongList::kSongs);
        desktop::handleEvents();
    });
    EXPECT_EQ(window.ListGetCellRect(SongList::kSongs, 0, 0).top, scrolled);
}

// Keeps the key for "where am I", and thinks about it for a moment.
class ScreenReader {
public:
    // The commands are joined by a semicolon, so the file is removed even if the process has
    // already ended.
    ~ScreenReader() { ask("kill " + m_process + "; rm " + m_heard); }
    // Makes sure that the process receives keys before a test relies on it. The "a" goes to the
    // focused window too: hence the 'A' allowed among the pressed keys, and the name that is
    // compared by its end.
    bool HearsKeys() const { return comesToSay("xdotool key a; cat " + m_heard, "38"); }

private:
    // Must stay declared before the process, whose command contains this path. The line break is
    // cut off because it would split the commands into which the path is put.
    const std::string m_heard = OutputOf("mktemp | tr -d '\\n'");
    // The shell starts the script in the background and prints its process id, kept as text for
    // the kill command. The script's own output goes to the file, so it doesn't hold open the pipe
    // that is being read.
    const std::string m_process =
        OutputOf("/usr/bin/python3 " TEST_DATA "/screen_reader_key.py 104 > " + m_heard + " & printf $!");
};

// "Where am I" pressed the default button, so that a disc was burned.
TEST(Accessibility, AScreenReaderKeepsItsOwnKeys)
{
    TestWindow window;
    window.Open();
    // Attached before the reader starts, so it also records each "a" that is sent to try the
    // reader out.
    PressedKeys keys;
    keys.Attach(&window);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const ScreenReader reader;
    ASSERT_TRUE(reader.HearsKeys());
    // The "q" is sent after the key that the reader keeps. Once it has arrived, the earlier key
    // has had its turn, and anything but 'A' or 'Q' in the record means that it got through.
    ask("xdotool key KP_Enter key q");
    EXPECT_TRUE(desktop::waitUntil([&] { return !keys.down.empty() && keys.down.back() == 'Q'; }));
    EXPECT_THAT(keys.down, testing::Each(testing::AnyOf('A', 'Q')));
}

// Alt with a letter comes past the reader: a project was saved under the name that had stood there before.
TEST(Accessibility, KeysKeepTheirOrderWhileAScreenReaderIsBusy)
{
    TestWindow window;
    window.Open();
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const ScreenReader reader;
    ASSERT_TRUE(reader.HearsKeys());
    // A panel that stays is closed. Later "Escape" would reach the next test, whose display has the same number.
    ask("(is_open() { xdotool getactivewindow getwindowname | grep -q 'Save It'; }; until is_open; do sleep 0.1; done; "
        "xdotool key KP_Enter; xdotool type disctwo; xdotool key alt+s; "
        "for step in $(seq 50); do sleep 0.1; is_open || exit; done; xdotool key Escape) >/dev/null 2>&1 &");
    const TemporaryFolder folder;
    std::string path, start = folder.Path();
    // This call returns when the panel is closed, so the keys come from the shell started in the
    // background above. It waits for the title, sends Enter to make the reader busy, types
    // "disctwo" and presses Alt+S. If Alt+S overtook the letters, the path would not be
    // "disctwo.iso". The loop gives the panel 50 times 0.1 seconds, about five, before it sends
    // Escape.
    EXPECT_TRUE(LBrowseForSaveFile(window.ContentView(), path, "Save It", start, "ISO Image (*.iso)", "iso"));
    EXPECT_EQ(path, folder / "disctwo.iso");
}

// Puts the pointer 10 pixels inside the upper left corner of a control, counted from the window's
// own corner: a control at 200, 40 gives 210, 50. The control must be larger than that.
void pointTo(LWindow& window, int32_t control)
{
    const auto place = window.GetItemRect(control);
    ask("xdotool mousemove --window " + idOf(*window.GetNativeWindow()) + " " + std::to_string(place.left + 10) + " " +
        std::to_string(place.top + 10));
}

// A disc that was named "Holiday" became "H".
TEST(Accessibility, AClickWaitsForTheKeysThatABusyScreenReaderStillHas)
{
    Gallery window;
    window.Open(700, 600);
    window.UpDownSetValue(Gallery::kSpeed, 1);
    std::string name;
    // The text is read at the moment the button is handled. Read after the wait, it could contain
    // letters that came too late.
    window.on["ok"] = [&] { name = window.GetItemText(Gallery::kName); };
    window.SetFocus(Gallery::kName);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const ScreenReader reader;
    ASSERT_TRUE(reader.HearsKeys());
    // The pointer is moved beforehand, so that the click follows the typing without a pause.
    pointTo(window, kCommandOK);
    // The click needs a second xdotool, as "type" takes all the arguments that follow it as text.
    ask("xdotool key KP_Enter type Holiday; xdotool click 1");
    EXPECT_TRUE(desktop::waitUntil([&] { return window.Count("ok") == 1; }));
    EXPECT_THAT(name, testing::EndsWith("Holiday"));
}

// Qt closes the list before it sends the keys that choose in it.
TEST(Accessibility, KeysChooseInAnOpenListAlsoWhileAScreenReaderIsBusy)
{
    Gallery window;
    window.Open(700, 600);
    // A known start: one Down leads from entry 0 to entry 1, which is awaited below.
    window.PullDownSelect(Gallery::kList, 0);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const ScreenReader reader;
    ASSERT_TRUE(reader.HearsKeys());
    pointTo(window, Gallery::kList);
    // The pause lets the list open before the keys come. They are meant for the open list, not for
    // the closed one.
    ask("xdotool click 1 sleep 0.5");
    ask("xdotool key KP_Enter key Down key Return");
    EXPECT_TRUE(desktop::waitUntil([&] { return window.PullDownGetSelection(Gallery::kList) == 1; }));
}

// The second "Return" pressed the default button behind the panel that the first one had opened.
TEST(Accessibility, NothingHappensBehindAPanelThatOpensWhileAScreenReaderIsBusy)
{
    Gallery window;
    window.accepts = false;
    window.Open(700, 600);
    window.UpDownSetValue(Gallery::kSpeed, 1);
    std::string path, start;
    // The press is counted before this handler runs, so the first one finds 1 and opens the panel.
    // A second would be counted without opening another panel, and the test would fail rather than
    // hang.
    window.on["ok"] = [&] {
        if (window.Count("ok") == 1)
            LBrowseForSaveFile(window.ContentView(), path, "Save It", start, "ISO Image (*.iso)", "iso");
    };
    window.SetFocus(Gallery::kName);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const ScreenReader reader;
    ASSERT_TRUE(reader.HearsKeys());
    pointTo(window, Gallery::kCool);
    // Enter makes the reader busy, the first Return opens the panel, and the second Return and the
    // click on the button under the pointer must come to nothing. The background loop waits for
    // the panel's title and closes it with Escape, since the handler would otherwise stay in it.
    ask("xdotool key KP_Enter key Return key Return click 1; (until xdotool getactivewindow getwindowname | "
        "grep -q 'Save It'; do sleep 0.1; done; sleep 0.5; xdotool key Escape) >/dev/null 2>&1 &");
    // The panel runs inside the first "ok", so by the time this wait is over a second Return that
    // got through has been counted.
    EXPECT_TRUE(desktop::waitUntil([&] { return window.Count("ok") > 0; }));
    EXPECT_EQ(window.Count("ok"), 1);
    EXPECT_THAT(window.commands, testing::Not(testing::Contains(Gallery::kCool)));
}

// The window never heard that the button came up, and showed no more what the pointer was on.
TEST(Accessibility, AMenuThatWaitedForABusyScreenReaderLetsGoOfTheMouse)
{
    class Opener : public LMouseHandler {
    public:
        explicit Opener(LWindow& window) : m_window(window) {}
        bool IsClosed() const { return m_is_closed; }
        void OnRButtonDown(int32_t, int32_t) override
        {
            LMenu menu;
            menu.AddItem(1, "One");
            // Set up before the menu opens, because the next call returns once the menu is closed
            // and something has to close it meanwhile.
            const auto escape = platform::timer(500, [] { OutputOf("xdotool key Escape"); });
            m_window.PopupMenuAtCursor(menu);
            m_is_closed = true;
        }

    private:
        LWindow& m_window;
        bool m_is_closed = false;
    };
    TestWindow window;
    window.Open();
    Opener opener(window);
    opener.Attach(window.ContentView());
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const ScreenReader reader;
    ASSERT_TRUE(reader.HearsKeys());
    // The right click directly follows the key that makes the reader busy, so the menu opens for a
    // button press that had to wait.
    ask("xdotool mousemove --window " + idOf(*window.GetNativeWindow()) + " 50 50 key KP_Enter click 3");
    EXPECT_TRUE(desktop::waitUntil([&] { return opener.IsClosed(); }));
    // No view may still hold the mouse after the menu has gone, or the others would get no more of
    // its moves.
    EXPECT_EQ(LViewBase::draggedView(), nullptr);
}

// It said "Remove" where "Remove All" was.
TEST(Accessibility, AScreenReaderHearsOfOtherButtonsInTheToolBar)
{
    constexpr int32_t kCd = 109, kDvd = 110;
    static constexpr LToolBarItem kAudio[] = {{LToolBarItem::Style::Radio, kCd, 374, "Audio CD"}};
    static constexpr LToolBarItem kVideo[] = {{LToolBarItem::Style::Radio, kDvd, 391, "Video DVD"}};
    static constexpr LToolBarTab kTabs[] = {{"Audio", 4000, kAudio}, {"Video", 4001, kVideo}};
    TestWindow window;
    LTabbedToolBar tool_bar;
    window.on["init"] = [&] { tool_bar.Create(window, kTabs, {}); };
    window.Open();
    tool_bar.Layout(0, 400);
    // Tabs count from 1, so 2 is "Video". Heard are the tab that is left, the tab that is chosen
    // and the button that now stands in the bar.
    EXPECT_THAT(
        desktop::changesHeard([&] { tool_bar.SelectTab(2); }), testing::ElementsAre("Audio", "Video", "Video DVD"));
    EXPECT_THAT(desktop::changesHeard([&] { tool_bar.CheckItem(kDvd, true); }), testing::ElementsAre("Video DVD"));
}

// Of a text, Orca says another name only when the text is new and has the focus.
TEST(Accessibility, AScreenReaderHearsWhereTheArrowsLeadOnATimeline)
{
    constexpr int32_t kTimeline = 110;
    TestWindow window;
    TimelineControl timeline;
    window.Open();
    window.CreatePaintControlAt(kTimeline, 0, 0, 400, 40, {});
    timeline.Attach(&window, kTimeline);
    timeline.SetDuration(60'000);
    // The key is handed to the control directly, so this test needs no keyboard focus. From 0, one
    // step to the right leads to 400 of 60,000 milliseconds, read as 0:00:00.400.
    EXPECT_THAT(desktop::changesHeard([&] { timeline.OnKeyDown(LKey(LSpecialKey(platform::kKeyRight))); }),
        testing::ElementsAre("Position: 0:00:00.400", "Position: 0:00:00.400"));
}

// Ten times a second while a disc is burned: the reader came to nothing else.
TEST(Accessibility, AScreenReaderHearsNothingOfATextThatStays)
{
    TestWindow window;
    constexpr int32_t kText = 110;
    window.on["init"] = [&] { window.CreateStaticTextAt(kText, "Writing", {}, 0, 0, 100, 21); };
    window.Open();
    const auto show = [&](const char* text) { window.SetItemText(kText, text); };
    // Setting the text that is already there must announce nothing, while another text is
    // announced exactly once.
    EXPECT_THAT(desktop::changesHeard([&] { show("Writing"); }), testing::IsEmpty());
    EXPECT_THAT(desktop::changesHeard([&] { show("Finishing"); }), testing::ElementsAre("Finishing"));
}

// While a film was encoded it had so much to ask that it spoke of the finished disc a minute late.
TEST(Accessibility, AScreenReaderHearsOfARunningTextOnceASecond)
{
    TestWindow window;
    constexpr int32_t kText = 110;
    window.on["init"] = [&] { window.CreateStaticTextAt(kText, "Encoding", {}, 0, 0, 100, 21); };
    window.Open();
    desktop::handleEvents(); // names of what isn't shown yet don't wait
    const auto heard = desktop::changesHeard([&] {
        // The four texts come without a pause. The first is announced at once, "0:02" and "0:03"
        // are replaced before their turn, and "0:04" follows after the delay.
        for (const char* text : {"0:01", "0:02", "0:03", "0:04"})
            window.SetItemText(kText, text);
        // Waits for the delayed name while announcements are still collected. Without this, "0:04"
        // would come too late to be heard.
        desktop::waitUntil([&] { return desktop::spokenName(*window.GetItem(kText)) == "0:04"; });
    });
    EXPECT_THAT(heard, testing::ElementsAre("0:01", "0:04"));
}

// It only said "OK", so that a disc seemed to be burned whose files were missing.
TEST(Accessibility, AScreenReaderReadsAMessageThatHasToBeScrolled)
{
    TestWindow window;
    window.Open();
    // The box is opened and closed again within the callback, so what is heard comes from its
    // appearance alone.
    const auto heardOf = [&](const std::string& text) {
        return desktop::changesHeard(
            [&] { const LOpenMessageBox box(LMessageBox(window.ContentView(), text, "Files Are Missing"), {}); });
    };
    std::string files = "letter.txt cannot be read.\n";
    EXPECT_THAT(heardOf(files), testing::Not(testing::Contains("Files Are Missing\n" + files))) << "labels are read";
    // With these the message has 31 lines and has to be scrolled. Now it must be announced as a
    // whole, title first, where the single line above must not be.
    for (int i = 0; i < 30; ++i)
        files += "letter.txt cannot be read.\n";
    EXPECT_THAT(heardOf(files), testing::Contains("Files Are Missing\n" + files));
}

// It only said "tool bar", and Return pressed what the keyboard had been at before.
TEST(Accessibility, AScreenReaderHearsWhichButtonTheKeyboardComesTo)
{
    static constexpr LToolBarItem kItems[] = {{LToolBarItem::Style::Button, 109, 389, "Remove All"}};
    static constexpr LToolBarTab kTabs[] = {{"Audio", 4000, kItems}};
    constexpr int32_t kPlay = 110;
    TestWindow window;
    LTabbedToolBar tool_bar;
    window.on["init"] = [&] {
        tool_bar.Create(window, kTabs, {});
        window.CreatePushButtonAt(kPlay, "Play", 0, 150, 100, 21);
    };
    window.Open();
    tool_bar.Layout(0, 400);
    window.SetFocus(kPlay);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    EXPECT_THAT(desktop::changesHeard([&] {
        // Play is the last control, so the next one is the tool bar again. The bar has no name and
        // gives the empty string.
        window.GetNativeWindow()->selectNextKeyView();
        desktop::handleEvents();
    }),
        testing::ElementsAre("", "Audio")); // the bar, and its tab
}

// The bars have no widgets inside; they say themselves what they show.
TEST(Accessibility, AScreenReaderUsesWhatTheLibraryPaints)
{
    static constexpr LToolBarItem kItems[] = {{LToolBarItem::Style::Radio, 109, 374, "Audio CD"}};
    static constexpr LToolBarTab kTabs[] = {{"Audio", 4000, kItems}};
    constexpr int32_t kMenus = 110;
    TestWindow window;
    LTabbedToolBar tool_bar;
    LInfoBar info_bar;
    window.on["init"] = [&] {
        tool_bar.Create(window, kTabs, {});
        info_bar.Create(window);
        window.CreateGridViewAt(kMenus, 0, 0, 100, 100);
        window.GridAttach(kMenus);
        window.SetItemToolTip(kMenus, "How the menu looks", {});
    };
    window.Open();
    tool_bar.Layout(0, 400);
    info_bar.ShowMessage("There is a new version", {"Cancel", 812});
    info_bar.Layout(0, 0, 400, 300);

    LModalSession session(window);
    session.Begin();
    // The tip must be up before the script starts, as it is to be found among the window's
    // contents as a notification.
    window.ShowBubbleTipAtPoint("Track Name Exists", 50, 50);
    std::string seen;
    LRunThreaded(session, [&seen](LTaskProgress&) {
        seen = OutputOf("/usr/bin/python3 " TEST_DATA "/accessible_window.py Cancel");
        return LTaskResult::Done;
    });
    for (const char* line : {"tool bar", "page tab: Audio", "radio button: Audio CD", "There is a new version",
             "list: How the menu looks", "notification: Track Name Exists"})
        EXPECT_THAT(seen, testing::HasSubstr(line));
    // The press of "Cancel" in the info bar may still be queued when the script has ended. It is
    // handled here, before its command 812 is looked for.
    desktop::handleEvents();
    EXPECT_THAT(window.commands, testing::Contains(812));
}

} // namespace
