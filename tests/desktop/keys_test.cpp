/*
 * Sends real key presses through the X server with xdotool and checks which window gets the
 * keyboard and what its key handler hears. Events pass through the server and the window manager
 * before they reach a window, so most results are waited for with waitUntil or comesToSay. Where
 * another program must have the keyboard, xev is started, waited for until its window is active,
 * and ended by its process number. The keyboard layout belongs to the display and the environment
 * to the process, so tests that switch the layout or pretend to be under Wayland undo that at
 * their end.
 */
#include "platform/ui/button.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/pull_down.h"
#include "pressed_keys.h"
#include "support/command.h"
#include "support/desktop.h"
#include "windows/content_view.h"
#include "windows/key_handler.h"
#include "windows/test_window.h"
#include "x_server.h"

#include <gtest/gtest.h>

namespace {

TEST(LibraryWindow, TellsAHeldKeyFromOnePressedAgain)
{
    class Keys : public LKeyHandler {
    public:
        int down = 0;
        int repeated = 0;
        int up = 0;
        // The raised count is nonzero and so converts to true, which is also how the handler says
        // that it took the key.
        bool OnKeyDown(LKey) override { return ++down; }
        bool OnKeyRepeat(LKey) override { return ++repeated; }
        bool OnKeyUp(LKey) override { return ++up; }
    };
    TestWindow window;
    window.Open();
    Keys keys;
    keys.Attach(&window);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    // There is no keyup yet, so the server's own auto-repeat produces the repeats that are waited
    // for next.
    OutputOf("xdotool keydown q");
    EXPECT_TRUE(desktop::waitUntil([&] { return keys.repeated >= 5; }));
    // X by default reports auto-repeat as pairs of release and press; the releases within such
    // pairs must not reach OnKeyUp.
    EXPECT_EQ(keys.up, 0);
    OutputOf("xdotool keyup q");
    EXPECT_TRUE(desktop::waitUntil([&] { return keys.up == 1; }));
    EXPECT_EQ(keys.down, 1);
    // After a real release the same key counts as a new press: down goes from 1 to 2, and up as
    // well.
    ask("xdotool key q");
    EXPECT_TRUE(desktop::waitUntil([&] { return keys.up == 2; }));
    EXPECT_EQ(keys.down, 2);
}

// GNOME gives the keyboard to nobody for a moment after a window has closed.
TEST(LibraryWindow, TakesAKeyThatCameUpBetweenTwoWindows)
{
    class Keys : public LKeyHandler {
    public:
        int down = 0;
        bool OnKeyDown(LKey) override { return ++down; }
        // Repeats are taken without a note, so that a press mistaken for a repeat leaves down at
        // 0.
        bool OnKeyRepeat(LKey) override { return true; }
    };
    TestWindow first, second;
    // Opened before the other one, so that the first window has the keyboard while the handler
    // listens to the second.
    second.Open();
    first.Open();
    Keys keys;
    keys.Attach(&second);
    ASSERT_TRUE(hasKeyboard(*first.GetNativeWindow()));
    // The shell that runs the command replaces this with the last word xprop prints, the id of the
    // window by which the window manager shows that it is running.
    const std::string nobody = "$(xprop -root _NET_SUPPORTING_WM_CHECK | awk '{print $NF}')";
    // One run of xdotool does it all in order: q goes down in the first window, comes up while the
    // manager's window has the focus, and then the second window gets it. No window of the test
    // sees the release.
    OutputOf("xdotool keydown q windowfocus " + nobody + " keyup q windowfocus " + idOf(*second.GetNativeWindow()));
    EXPECT_TRUE(desktop::waitUntil([&] { return second.IsActive(); }));
    ask("xdotool key q");
    // Were q still thought to be held, this press would arrive as a repeat and down would stay at
    // 0.
    EXPECT_TRUE(desktop::waitUntil([&] { return keys.down == 1; }));
}

// Who writes a letter there would answer a message with it, unread.
TEST(LibraryWindow, LeavesTheKeyboardToAnotherProgram)
{
    // The other program takes the keyboard in both rounds; in the second the main window is
    // minimised as well.
    for (const bool is_minimised : {false, true}) {
        SCOPED_TRACE(is_minimised);
        TestWindow main, message;
        main.Open();
        ASSERT_TRUE(hasKeyboard(*main.GetNativeWindow()));
        // The shell prints the process number of xev, by which it is ended below. The output of
        // xev itself is thrown away, so that the number is the whole answer.
        const std::string other = OutputOf("xev > /dev/null 2>&1 & echo $!");
        const std::string active = "xdotool getactivewindow getwindowname || true"; // for a moment there may be none
        ASSERT_TRUE(comesToSay(active, "Event Tester"));
        if (is_minimised)
            main.GetNativeWindow()->miniaturize();
        // The message may open only after the library has noticed the loss, or it would still seem
        // to belong to the active program.
        EXPECT_TRUE(desktop::waitUntil([&] { return !main.GetNativeWindow()->isKey(); }));

        message.Open(&main);
        const std::string id = idOf(*message.GetNativeWindow());
        // The window manager marks the message as wanting attention in place of giving it the
        // focus, and xev stays active.
        EXPECT_TRUE(comesToSay("xprop -id " + id + " _NET_WM_STATE", "_NET_WM_STATE_DEMANDS_ATTENTION"));
        EXPECT_TRUE(comesToSay(active, "Event Tester"));
        // Activating it on purpose still has to work.
        OutputOf("xdotool windowactivate " + id);
        EXPECT_TRUE(hasKeyboard(*message.GetNativeWindow()));
        OutputOf("kill " + other);
    }
}

// Under Wayland the X server says only that none of its programs has the keyboard: GNOME gives it to nobody then, KDE
// to a window of its own.
TEST(LibraryWindow, LeavesTheKeyboardToAProgramOfWayland)
{
    TestWindow main;
    main.Open();
    ASSERT_TRUE(hasKeyboard(*main.GetNativeWindow()));
    changeWindowManager({}); // it would give the keyboard back
    // Says in both ways that no X program is active: the property of the root window names window
    // 0, and the input focus is set to none.
    ask("xprop -root -f _NET_ACTIVE_WINDOW 32x -set _NET_ACTIVE_WINDOW 0; xdotool windowfocus 0");
    EXPECT_TRUE(desktop::waitUntil([&] { return !main.GetNativeWindow()->isKey(); }));

    // The first round leaves the focus at none. The second sets the variables of a KDE session
    // under Wayland and gives the focus to the root window, whose id is taken from xwininfo.
    for (const bool is_kde : {false, true}) {
        SCOPED_TRACE(is_kde);
        if (is_kde) {
            setenv("WAYLAND_DISPLAY", "wayland-0", 1);
            setenv("KDE_FULL_SESSION", "true", 1);
            ask("xdotool windowfocus $(xwininfo -root | awk '/Window id/ {print $4}')");
        }
        TestWindow message;
        message.Open(&main);
        const std::string id = idOf(*message.GetNativeWindow());
        // A user time of 0 is how a window asks its manager not to give it the focus when it
        // appears.
        EXPECT_TRUE(comesToSay("xprop -id " + id + " _NET_WM_USER_TIME", "= 0\n")) << "it asks for the keyboard";
    }
    unsetenv("WAYLAND_DISPLAY");
    unsetenv("KDE_FULL_SESSION");
}

// Who closes a window there, in the task bar, wants to answer its question.
TEST(LibraryWindow, AsksWithTheKeyboardWhenClosedFromAnotherProgram)
{
    TestWindow main, question;
    main.Open();
    main.accepts = false;
    // A request to close the main window ends in this handler, so the question opens as an answer
    // to the request.
    main.on["cancel"] = [&] { question.Open(&main); };
    ASSERT_TRUE(hasKeyboard(*main.GetNativeWindow()));
    const std::string other = OutputOf("xev > /dev/null 2>&1 & echo $!");
    ASSERT_TRUE(comesToSay("xdotool getactivewindow getwindowname || true", "Event Tester"));
    EXPECT_TRUE(desktop::waitUntil([&] { return !main.GetNativeWindow()->isKey(); }));

    // This asks the window manager to close the window, as a task bar does, without activating it
    // first.
    OutputOf("wmctrl -i -c " + idOf(*main.GetNativeWindow()));
    EXPECT_TRUE(desktop::waitUntil([&] { return question.IsAlive(); }));
    // Unlike a message that comes by itself, the question takes the keyboard from xev.
    EXPECT_TRUE(hasKeyboard(*question.GetNativeWindow()));
    OutputOf("kill " + other);
}

// Nothing closes it in the task bar while a disc is burned, and the letter goes on.
TEST(LibraryWindow, LeavesTheKeyboardToAnotherProgramWhenItCannotBeClosed)
{
    TestWindow main, task, message;
    main.Open();
    task.Open(&main);
    // While this session lasts, the main window is blocked by its task.
    const auto session = platform::Application::shared().beginModal(*task.GetNativeWindow());
    ASSERT_TRUE(hasKeyboard(*task.GetNativeWindow()));
    const std::string other = OutputOf("xev > /dev/null 2>&1 & echo $!");
    const std::string active = "xdotool getactivewindow getwindowname || true";
    ASSERT_TRUE(comesToSay(active, "Event Tester"));
    EXPECT_TRUE(desktop::waitUntil([&] { return !task.GetNativeWindow()->isKey(); }));

    // Has to come before endModal, since the request must meet a window that cannot be closed. It
    // must not count as the person turning to this program, so the message below only asks for
    // attention.
    desktop::requestClose(*main.GetNativeWindow());
    platform::Application::shared().endModal(session);
    message.Open(&main);
    const std::string id = idOf(*message.GetNativeWindow());
    EXPECT_TRUE(comesToSay("xprop -id " + id + " _NET_WM_STATE", "_NET_WM_STATE_DEMANDS_ATTENTION"));
    EXPECT_TRUE(comesToSay(active, "Event Tester"));
    OutputOf("kill " + other);
}

TEST(LibraryWindow, ShortcutsWorkOnALayoutWithoutLatinLetters)
{
    TestWindow window;
    window.Open();
    PressedKeys keys;
    keys.Attach(&window);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    ask("setxkbmap ru");
    // The new layout reaches the library some time after setxkbmap has returned; keys sent earlier
    // could still be read by the old one.
    ASSERT_TRUE(desktop::waitUntil([] { return platform::characterOfKey(0) == u'ф'; }));
    // Given by number, so that xdotool presses this very key whatever letter the layout puts on
    // it.
    constexpr char kKeyOfA[] = "38";
    for (const char* modifier : {"ctrl+", "alt+", ""})
        ask(std::string("xdotool key ") + modifier + kKeyOfA);
    EXPECT_TRUE(desktop::waitUntil([&] { return keys.down.size() == 3; }));
    // With Ctrl or Alt the key counts as the Latin A, without them as the letter of the layout.
    // The modifiers' own presses are left out by PressedKeys, which makes three entries.
    EXPECT_EQ(keys.down, (std::vector<uint32_t>{platform::kCtrl | 'A', platform::kAlt | 'A', u'Ф'}));
    ask("setxkbmap us");
}

// Qt presses buttons and opens lists with other keys on each desktop. It learns the desktop when the application
// starts.
class KeysOfDesktop : public testing::TestWithParam<const char*> {};

TEST_P(KeysOfDesktop, ReturnPressesTheDefaultButtonWhateverHasTheKeyboard)
{
    using namespace platform;
    class Ok : public Button {
    public:
        using Button::Button;
        int clicks = 0;
        void didClick() override { ++clicks; }
    };
    // Set before the window is made, because a later change would not be noticed.
    setenv("XDG_CURRENT_DESKTOP", GetParam(), 1);
    TestWindow window;
    window.Open();
    // Returns the view with its own type, so that addItem and clicks can still be reached.
    const auto add = [&](auto view) {
        window.ContentView()->addSubview(view);
        return view;
    };
    const auto list = add(std::make_shared<PullDown>(Rect{10, 10, 200, 25}));
    list->addItem("One drive");
    const auto check = add(std::make_shared<Button>(Rect{10, 50, 200, 25}, ButtonKind::CheckBox));
    const auto ok = add(std::make_shared<Ok>(Rect{10, 90, 100, 25}));
    ok->setKey(kKeyReturn);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    window.GetNativeWindow()->makeFirstResponder(list.get());
    ask("xdotool key Return");
    EXPECT_TRUE(desktop::waitUntil([&] { return ok->clicks == 1; })) << "the list was opened";
    // Tab moves the keyboard from the list to the check box, and Return must again press the
    // default button without ticking the box.
    ask("xdotool key Tab Return");
    EXPECT_TRUE(desktop::waitUntil([&] { return ok->clicks == 2; }));
    EXPECT_FALSE(check->isOn());
}

// The last argument names the tests after their desktop, such as KDE, in place of a number.
INSTANTIATE_TEST_SUITE_P(
    , KeysOfDesktop, testing::Values("GNOME", "KDE", "XFCE"), [](const auto& desktop) { return desktop.param; });

} // namespace
