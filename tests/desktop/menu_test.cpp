/*
 * Builds a main menu from a table and works it with the mouse and the keyboard through xdotool,
 * then checks which commands reach the window. The fixture shows the window and waits until it is
 * active before a test sends anything. A context menu holds up its caller until it is closed, so
 * the tests start WhileOpen beforehand, and its timer answers the menu from within. Commands
 * gather in the window, where Hears looks for them.
 */
#include "platform/ui/text_field.h"
#include "support/command.h"
#include "support/desktop.h"
#include "windows/menus/main_menu.h"
#include "windows/mouse_handler.h"
#include "windows/test_window.h"
#include "x_server.h"

#include <gmock/gmock.h>
#include <regex>

namespace {

using desktop::waitUntil;
using platform::kCtrl;
using testing::Contains;

// A row of -1 with a title begins a menu and a bare -1 ends the innermost one. The two bare rows
// after "Inside" thus end first Launch and then File. The other rows with a title carry the number
// of their command.
constexpr LMenuRow kRows[] = {
    {-1, "&File"},
    {20, "&New Disc...", 386},
    {0},
    {21, "Open Project..."},
    {22, "Save Project..."},
    {-1, "Launch"},
    {30, "Inside"},
    {-1},
    {-1},
    {-1, "&Burner"},
    {40, "Write to Image File"},
    {41, "&Copy Disc..."},
    {-1},
};
const LAccelerator kShortcuts[] = {{'N' | kCtrl, 20}, {'O' | kCtrl, 21}, {'S' | kCtrl, 22}};

class MenusOnADesktop : public testing::Test {
protected:
    TestWindow window;

    void SetUp() override
    {
        window.CreateResizableWindow(400, 300, nullptr);
        LSetMainMenu(window);
        LLoadMainMenuFromTable(kRows, kShortcuts);
        // Items are changed by their command, so this has to follow the loading of the table.
        LMainMenuEnableItem(40, false);
        LMainMenuCheckItem(41, true);
        window.ShowModeless(nullptr, LWindow::ShowAt::CentredOnScreen, true);
        // Keys go to the window that has the focus, so nothing may be sent earlier. The command is
        // made to succeed even while no window is active.
        ASSERT_TRUE(comesToSay("xdotool getactivewindow 2>&1 || true", idOf(*window.GetNativeWindow())));
    }

    // Relative to the corner of the window's own area, which the menu bar begins.
    void MoveTo(int x, int y)
    {
        ask("xdotool mousemove --window " + idOf(*window.GetNativeWindow()) + " " + std::to_string(x) + " " +
            std::to_string(y));
    }

    // What the person does with a menu that is about to open; again and again, because that takes a while.
    void WhileOpen(std::function<void()> act)
    {
        // The lambda holds its own copy of the action and starts the next timer after running it.
        // What the action captures by reference must live as long as the timer goes on.
        m_next = platform::timer(100, [=, this] {
            act();
            WhileOpen(act);
        });
    }

    bool Hears(int32_t command)
    {
        // Waits for exactly one: a command sent twice fails the test. The list isn't cleared, so a
        // test can expect a command once.
        return waitUntil([&] { return std::count(window.commands.begin(), window.commands.end(), command) == 1; });
    }

private:
    platform::Token m_next;
};

TEST_F(MenusOnADesktop, AreOpenedByTheMouse)
{
    // The content begins below the menu bar, so its offset is the height of the bar: half of it
    // hits the bar's middle, and 15 more than it lands on the first item.
    const int bar = int(window.GetNativeWindow()->contentOffset().y);
    MoveTo(15, bar / 2);
    ask("xdotool click 1");
    MoveTo(30, bar + 15); // the first item
    ask("xdotool click 1");
    EXPECT_TRUE(Hears(20));
}

TEST_F(MenusOnADesktop, AreOpenedByTheKeyboard)
{
    ask("xdotool key F10");
    // Up goes round from the top of File to its end, Launch, and Right enters that, where Return
    // chooses "Inside", command 30.
    ask("xdotool key Up Right"); // the last item is a submenu
    ask("xdotool key Return");
    EXPECT_TRUE(Hears(30));
    ask("xdotool key alt+b"); // as the title says
    ask("xdotool key c");
    EXPECT_TRUE(Hears(41));
    ask("xdotool key ctrl+o");
    EXPECT_TRUE(Hears(21));
    ask("setxkbmap ru");
    // The shortcut is Ctrl+S, command 22, and must be found by the place of the key although the
    // layout has another letter there.
    ask("xdotool key --clearmodifiers ctrl+Cyrillic_yeru"); // lies where S is
    EXPECT_TRUE(Hears(22));
    ask("setxkbmap us");
}

TEST_F(MenusOnADesktop, GiveTheKeyboardBackToTheText)
{
    platform::Window& native = *window.GetNativeWindow();
    const auto field = std::make_shared<platform::TextField>(platform::Rect{10, 10, 100, 21});
    window.ContentView()->addSubview(field);
    // The point lies one to the right of the field's left edge at 10 and halfway down, where the
    // frame shows whether the field has the keyboard.
    const auto frame = [&] { return desktop::colorAt(native, {11, 20}); };
    const desktop::Color without_keyboard = frame();
    native.makeFirstResponder(field.get());
    const desktop::Color with_keyboard = frame();
    // Without a difference here, the comparisons below would prove nothing.
    ASSERT_NE(with_keyboard, without_keyboard);
    ask("xdotool key alt+b");
    EXPECT_EQ(frame(), without_keyboard);
    ask("xdotool key Escape");
    EXPECT_TRUE(waitUntil([&] { return frame() == with_keyboard; }));
}

TEST_F(MenusOnADesktop, AContextMenuMayCloseItsWindow)
{
    class Opener : public LMouseHandler {
    public:
        explicit Opener(LWindow& window) : m_window(window) {}
        void OnRButtonDown(int32_t, int32_t) override
        {
            LMenu menu;
            menu.AddItem(kCommandCancel, "Close");
            // Opened from within a mouse event of the very window that the chosen command then
            // closes.
            m_window.PopupMenuAtCursor(menu);
        }

    private:
        LWindow& m_window;
    };
    TestWindow other;
    other.Open();
    ASSERT_TRUE(comesToSay("xdotool getactivewindow 2>&1 || true", idOf(*other.GetNativeWindow())));
    Opener opener(other);
    opener.Attach(other.ContentView());
    // Started before the click, because the menu may take a while to open and a single key press
    // could come too early.
    WhileOpen([] { OutputOf("xdotool key Down Return"); });
    ask("xdotool mousemove --window " + idOf(*other.GetNativeWindow()) + " 100 100 click 3");
    EXPECT_TRUE(waitUntil([&] { return !other.IsAlive(); }));
}

TEST_F(MenusOnADesktop, AContextMenuKeepsAwayFromTheEdgesOfTheScreen)
{
    LMenu menu;
    menu.AddItem(1, "One");
    menu.AddItem(2, "Two");
    // The match points into this text, so both stay out here, where they outlast the menu.
    std::string windows;
    std::smatch place; // "90x60+10+954"
    WhileOpen([&] {
        windows = OutputOf("xwininfo -root -children");
        // Looks for a window at x = 10 and takes its height and y, in the example 60 and 954.
        // Escape is sent once such a window is found, which lets PopupAt return.
        if (std::regex_search(windows, place, std::regex("[0-9]+x([0-9]+)\\+10\\+([0-9]+) ")))
            OutputOf("xdotool key Escape");
    });
    menu.PopupAt(window, nullptr, {4, 1020});
    ASSERT_FALSE(place.empty()) << windows;
    // The menu was asked for 4 from the left and 4 from the bottom, and must be moved to 10 from
    // both: 60 + 954 = 1014.
    EXPECT_EQ(std::stoi(place[1]) + std::stoi(place[2]), 1024 - 10);
}

} // namespace
