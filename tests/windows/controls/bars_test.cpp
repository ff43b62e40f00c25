/*
 * Tries the tool bar, status bar and info bar together in an open window, by clicks, by keys and
 * by the items as they are spoken. The test window lays the bars out, keeps the height they leave
 * and records the commands they send. The fixture opens a new window for each test and finds items
 * by their names. Commands pile up in one list, so a test clears it before comparing the whole of
 * it. Dark colours are a state of the desktop, not of the window, and have to be put back.
 */
#include "../test_window.h"
#include "controls/info_bar.h"
#include "controls/status_bar.h"
#include "controls/tabbed_tool_bar.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/resizable.h"
#include "windows/screens.h"

#include <cstdlib>
#include <gmock/gmock.h>

namespace {

using Style = LToolBarItem::Style;
using testing::Contains;
using testing::ElementsAre;

constexpr LToolBarItem kAudio[] = {
    {Style::Radio, 109, 374, "Audio CD", "Create a Music CD"},
    {Style::Radio, 3016, 384, "MP3 CD", "Create an MP3 CD"},
    {Style::Radio, 3017, 385, "MP3 DVD", "Create an MP3 DVD"},
    {Style::Separator},
    {Style::Button, 1004, 372, " Add File(s)", "Add audio file(s) to Project"},
    {Style::Button, 1008, 373, " Add Folder", "Add folder of audio files"},
    {Style::Button, 1002, 388, "Remove"},
    {Style::Button, 1015, 389, "Remove All"},
    {Style::Separator},
    {Style::Button, 1009, 386, "New Disc", "Create a New Compilation"},
    {Style::Button, 2006, 376, "Copy Disc", "Copy a Disc"},
    {Style::Separator},
};
// Remove has the same command 1002 here as on the Audio tab, so a change to that command must show
// on both.
constexpr LToolBarItem kTools[] = {
    {Style::Button, 2003, 381, "Eject disc", "Eject Disc from Drive"},
    {Style::Button, 1002, 388, "Remove"},
};
// Tabs are selected by their place, counted from 1, and not by their command: Tools is fifth and
// so SelectTab(5), but a click on it sends 4003.
constexpr LToolBarTab kTabs[] = {
    {"Audio", 4000, kAudio}, {"Video", 4001, {}}, {"Data", 4002, {}}, {"ISO", 4004, {}}, {"Tools", 4003, kTools}};

const LAccelerator kShortcuts[] = {{LKey(platform::kCtrl | 'N'), 1009}};

// A window with all three bars, laid out as the main window does.
class BarsWindow : public TestWindow, public LResizable {
public:
    LTabbedToolBar tool_bar;
    LStatusBar status_bar;
    LInfoBar info_bar;
    LPixelSize rest; // what the bars leave

    void OnInitDialog() override
    {
        LResizable::window = this;
        SetResizableHandler(this);
        tool_bar.Create(*this, kTabs, kShortcuts);
        // This local menu hides the map of the same name below, which takes what EnableMenuItem is
        // told.
        LMenu menu;
        menu.AddItem(9301, "Hide");
        menu.AddItem(9302, "Show");
        tool_bar.SetExtraItems({{Style::Button, 9311, 333, "", "Tell others"}}, menu);
        status_bar.Create(*this);
        info_bar.Create(*this);
    }

    bool OnResize(int32_t width, int32_t height) override
    {
        // The tool bar takes its height from the top and the status bar from the bottom. The info
        // bar comes last because it needs both edges: it gets the space between them and returns
        // what it leaves. With a window 500 high, a tool bar of 100 and a status bar of 20, it is
        // offered 480 - 100 = 380.
        const int32_t top = tool_bar.Layout(0, width);
        height = LLayoutStatusBarView(ContentView(), width, height);
        rest = {width, info_bar.Layout(0, top, width, height - top)};
        return true;
    }

    void EnableMenuItem(int32_t command, bool enable) override { menu[command] = enable; }
    std::map<int32_t, bool> menu;
};

struct Bars : testing::Test {
    Bars()
    {
        // Windows are opened in pixels, so 1000 by 500 points become 2000 by 1000 at a scale of 2.
        // The keyboard is taken from whatever got it on opening, so that a test starts with no bar
        // focused.
        const double scale = platform::mainScreen().scale;
        window.Open(int(1000 * scale), int(500 * scale));
        desktop::handleEvents();
        window.GetNativeWindow()->makeFirstResponder(nullptr);
    }

    platform::View& ToolBar() { return *window.GetItem(9598); }
    platform::View& InfoBar() { return *window.GetItem(9599); }

    // The first item with this name, as a person sees it.
    platform::Point Find(const platform::View& bar, const std::string& name)
    {
        // Item frames are relative to the bar and clicks to the window, hence toWindow. Besides
        // the tabs and extra items, only items of the selected tab can be found. A missing name
        // fails the test but doesn't stop it, so the caller goes on with an empty point.
        for (const platform::AccessibleItem& item : bar.accessibleContent().items) {
            if (item.name == name)
                return bar.toWindow(
                    platform::Point{item.frame.x + item.frame.width / 2, item.frame.y + item.frame.height / 2});
        }
        ADD_FAILURE() << "no " << name;
        return {};
    }
    void Click(const platform::View& bar, const std::string& name)
    {
        desktop::click(*window.GetNativeWindow(), Find(bar, name));
        desktop::handleEvents();
    }

    BarsWindow window;
};

// With PICTURES naming a folder, the test leaves pictures there to look at.
TEST_F(Bars, StandOneBelowTheOther)
{
    window.status_bar.SetPartText(0, "Orvelle Disc Burning v 12.02");
    window.status_bar.SetPartText(1, "Drive ready");
    window.tool_bar.CheckItem(109, true);
    window.tool_bar.EnableItem(1002, false);
    const int32_t rest = window.rest.height;
    window.info_bar.ShowMessage(
        "For a universal audio converter that also rips discs", {"Try it free", 1037}, {"No Thanks", 6000});
    EXPECT_LT(window.rest.height, rest);
    const LRectangle status = window.GetItemRect(kStatusBar);
    EXPECT_EQ(window.GetItemRect(9599).bottom, status.top);
    EXPECT_EQ(status.bottom, window.GetClientSize().height);

    if (const char* const folder = std::getenv("PICTURES")) {
        const std::string name = std::string(folder) + "/bars@" + std::to_string(window.GetScaleFactor()).substr(0, 3);
        desktop::moveTo(*window.GetNativeWindow(), Find(ToolBar(), "Add Folder"));
        desktop::savePicture(*window.GetNativeWindow(), name + ".png");
        desktop::setDark(true);
        desktop::savePicture(*window.GetNativeWindow(), name + "-dark.png");
        desktop::setDark(false);
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyTab);
        window.tool_bar.SelectTab(5);
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyDown);
        desktop::savePicture(*window.GetNativeWindow(), name + "-tools.png");
    }
}

TEST_F(Bars, HaveAllButtonsInANarrowWindow)
{
    const auto end = [this] {
        double right = 0;
        for (const platform::AccessibleItem& item : ToolBar().accessibleContent().items)
            right = std::max(right, item.frame.right());
        return right;
    };
    const double scale = window.GetScaleFactor();
    window.tool_bar.HideHiddenOptions(); // they stand at the right edge
    const double needed = end();
    for (const double part : {1.0, 0.9, 0.85}) {
        // The needed width is in points and the window size in pixels: 900 points, a part of 0.9
        // and a scale of 2 give 1620. Below 1.0 the buttons only fit if the bar makes them
        // narrower.
        window.SetWindowSize(int32_t(part * needed * scale), 500);
        desktop::handleEvents();
        EXPECT_LE(end(), ToolBar().bounds().width) << part;
    }
}

TEST_F(Bars, SendTheCommandOfWhatIsClicked)
{
    Click(ToolBar(), "New Disc");
    // Only the last command is compared, because the list also holds what was sent while the
    // window opened.
    EXPECT_EQ(window.commands.back(), 1009);
    EXPECT_EQ(window.GetNativeWindow()->firstResponder(), window.GetNativeWindow())
        << "a click leaves the keyboard alone";

    // Who leaves the button before letting go didn't mean it.
    window.commands.clear();
    desktop::press(*window.GetNativeWindow(), Find(ToolBar(), "Copy Disc"));
    desktop::moveTo(*window.GetNativeWindow(), {500, 300});
    desktop::release(*window.GetNativeWindow(), {500, 300});
    EXPECT_THAT(window.commands, testing::IsEmpty());

    Click(ToolBar(), "Tools");
    EXPECT_EQ(window.commands.back(), 4003);
    EXPECT_EQ(window.tool_bar.SelectedTab(), 5);
    window.commands.clear();
    Click(ToolBar(), "Tools"); // chosen already
    EXPECT_THAT(window.commands, testing::IsEmpty());
    Click(ToolBar(), "Eject disc");
    EXPECT_EQ(window.commands.back(), 2003);

    window.commands.clear();
    window.tool_bar.SelectTab(1); // by the program
    window.tool_bar.SelectTab(9);
    EXPECT_EQ(window.tool_bar.SelectedTab(), 1);
    EXPECT_THAT(window.commands, testing::IsEmpty());
}

TEST_F(Bars, ShowWhatIsEnabledAndCheckedOnEveryTab)
{
    window.tool_bar.EnableCommand(1002, false);
    window.tool_bar.CheckItem(109, true);
    // The map has no entry until EnableCommand reaches the window, and at() throws then, so this
    // checks the call as well as its value.
    EXPECT_FALSE(window.menu.at(1002));
    EXPECT_THAT(desktop::spokenItems(ToolBar()),
        testing::IsSupersetOf({"Audio, selected", "Audio CD, selected", "MP3 CD", "Remove, disabled"}));
    window.tool_bar.SelectTab(5);
    // The whole list in its order: tabs, extra items, then the items of the tab. Remove was
    // disabled while Audio was shown, so the state goes with command 1002 and not with one button.
    EXPECT_THAT(desktop::spokenItems(ToolBar()), ElementsAre("Audio", "Video", "Data", "ISO", "Tools, selected",
                                                     "Tell others", "Eject disc", "Remove, disabled"));
    window.commands.clear();
    Click(ToolBar(), "Remove");
    desktop::pressSpokenItem(ToolBar(), "Remove");
    EXPECT_THAT(window.commands, testing::IsEmpty());
    window.tool_bar.EnableItem(1002, true);
    desktop::pressSpokenItem(ToolBar(), "Remove");
    EXPECT_THAT(window.commands, ElementsAre(1002));
}

TEST_F(Bars, WorkWithTheKeyboard)
{
    platform::Window& native = *window.GetNativeWindow();
    window.tool_bar.EnableItem(3016, false);
    desktop::pressKey(native, platform::kKeyTab);
    EXPECT_EQ(native.firstResponder(), &ToolBar());
    EXPECT_THAT(desktop::spokenItems(ToolBar()), Contains("Audio, selected, focused"));
    // The keyboard goes away and comes back, to see that it lands on whichever tab is selected at
    // that time.
    native.makeFirstResponder(nullptr);
    window.tool_bar.SelectTab(5);
    native.makeFirstResponder(&ToolBar());
    EXPECT_THAT(desktop::spokenItems(ToolBar()), Contains(testing::HasSubstr(", selected, focused")));
    native.makeFirstResponder(nullptr);
    window.tool_bar.SelectTab(1);
    native.makeFirstResponder(&ToolBar());
    // From the tabs Down leads to 109, the first item; Right passes over 3016 and stops at 3017.
    // Left goes back the same way, and Return presses an item just as Space does.
    desktop::pressKey(native, platform::kKeyDown);
    desktop::pressKey(native, platform::kKeyRight); // past the one that is disabled
    EXPECT_THAT(desktop::spokenItems(ToolBar()), Contains("MP3 DVD, focused"));
    window.commands.clear();
    desktop::pressKey(native, platform::kKeySpace);
    EXPECT_THAT(window.commands, ElementsAre(3017));
    desktop::pressKey(native, platform::kKeyLeft);
    desktop::pressKey(native, platform::kKeyReturn);
    EXPECT_EQ(window.commands.back(), 109);
}

TEST_F(Bars, ShowWhereTheKeyboardIsToThoseWhoUseIt)
{
    platform::Window& native = *window.GetNativeWindow();
    const platform::Rect tab = ToolBar().accessibleContent().items[0].frame;
    // One point inside the left edge of the first tab, where the mark is drawn. The frame is used
    // without toWindow, which only fits while the bar starts at the corner of the window.
    const platform::Point edge{tab.x + 1, tab.y + tab.height / 2};
    const desktop::Color accent{122, 106, 230};
    native.makeFirstResponder(&ToolBar()); // as when the window opens
    EXPECT_NE(desktop::colorAt(native, edge), accent);
    desktop::pressKey(native, platform::kKeyTab); // there is nowhere else to go
    EXPECT_EQ(native.firstResponder(), &ToolBar());
    EXPECT_EQ(desktop::colorAt(native, edge), accent);
}

TEST_F(Bars, NameTheShortcutInTheTip)
{
    desktop::moveTo(*window.GetNativeWindow(), Find(ToolBar(), "New Disc"));
    const std::string tip = "Create a New Compilation (Ctrl+N)";
    EXPECT_TRUE(desktop::waitUntil([&tip] { return desktop::shownToolTip() == tip; }));
    const platform::Rect bar = ToolBar().frame();
    desktop::moveTo(*window.GetNativeWindow(), {bar.right() - 20, bar.bottom() - 20}); // no button there
    EXPECT_TRUE(desktop::waitUntil([] { return desktop::shownToolTip().empty(); }));
}

TEST_F(Bars, HideTheExtraItems)
{
    platform::Window& native = *window.GetNativeWindow();
    // Kept out here so that the token outlasts the call of choose_first that starts the timer.
    platform::Token person;
    const auto choose_first = [&] { // once the menu is open
        // The timer has to be started before the menu is opened: its keys are meant for the open
        // menu, where Down and Return take the first entry that can be chosen.
        person = platform::timer(500, [&native] {
            desktop::pressKey(native, platform::kKeyDown);
            desktop::pressKey(native, platform::kKeyReturn);
        });
    };
    window.commands.clear();
    choose_first();
    desktop::click(native, Find(ToolBar(), "New Disc"), desktop::Button::Right);
    // Choosing Hide only sends 9301; the extra items go when the program tells the bar to hide
    // them.
    window.tool_bar.HideHiddenOptions();
    EXPECT_THAT(desktop::spokenItems(ToolBar()), testing::Not(Contains("Tell others")));

    native.makeFirstResponder(&ToolBar());
    choose_first();
    desktop::pressKey(native, platform::kKeyMenu);
    EXPECT_THAT(window.commands, ElementsAre(9301, 9302)) << "the one that makes a difference";
    window.tool_bar.ShowHiddenOptions();
    EXPECT_THAT(desktop::spokenItems(ToolBar()), Contains("Tell others"));
}

TEST_F(Bars, AMessageGoesWithItsAnswer)
{
    const int32_t rest = window.rest.height;
    // The empty braces leave out a third button, and close_command is what Close sends. The list
    // is cleared after the message is up, so that it holds only the answer.
    const auto show = [this](int32_t close_command) {
        window.info_bar.ShowMessage(
            "There is a new version", {"Get it", 811}, {"Later", kNoCommand}, {}, close_command);
        window.commands.clear();
    };
    show(813);
    EXPECT_TRUE(window.info_bar.IsShown());
    EXPECT_THAT(desktop::spokenItems(InfoBar()), ElementsAre("There is a new version", "Get it", "Later", "Close"));
    Click(InfoBar(), "Get it");
    EXPECT_THAT(window.commands, ElementsAre(811));
    EXPECT_FALSE(window.info_bar.IsShown());
    EXPECT_EQ(window.rest.height, rest);

    show(813);
    Click(InfoBar(), "Close");
    EXPECT_THAT(window.commands, ElementsAre(813));
    // With kNoCommand an answer still ends the message but sends nothing.
    show(kNoCommand);
    Click(InfoBar(), "Later");
    EXPECT_FALSE(window.info_bar.IsShown());
    EXPECT_THAT(window.commands, testing::IsEmpty());
}

TEST_F(Bars, FollowDarkDesktops)
{
    const platform::Rect bar = ToolBar().frame();
    const platform::Point free_place{bar.right() - 20, bar.bottom() - 20};
    EXPECT_GT(desktop::colorAt(*window.GetNativeWindow(), free_place).green, 200);
    desktop::setDark(true);
    EXPECT_LT(desktop::colorAt(*window.GetNativeWindow(), free_place).green, 100);
    desktop::setDark(false);
}

TEST_F(Bars, LookTheSameOnAScreenOfAnotherScale)
{
    const std::vector<platform::Screen> screens = platform::screens();
    if (screens.size() < 2)
        GTEST_SKIP() << "needs two screens";
    const platform::Point before = Find(ToolBar(), "Copy Disc");
    const platform::Rect other = screens[1].pixelFrame;
    window.SetWindowRect(int32_t(other.x) + 50, 50, 1000, 500, false);
    desktop::handleEvents();
    // Asked only after the move, when the window has the scale of the second screen. The size is
    // then set again to get the same 1000 by 500 points as at the start.
    const double scale = window.GetScaleFactor();
    window.SetWindowSize(int32_t(1000 * scale), int32_t(500 * scale)); // a narrower one has smaller letters
    desktop::handleEvents();
    EXPECT_NEAR(Find(ToolBar(), "Copy Disc").x, before.x, 10);
    EXPECT_NEAR(Find(ToolBar(), "Copy Disc").y, before.y, 1);
}

TEST_F(Bars, MayEndTheirWindow)
{
    // The window goes while the tool bar is still busy with the click, so the bar can't count on
    // its view once the command is sent. The bar objects are members of the test window and live
    // on, so the program can still call them.
    window.on["command"] = [this] { window.Destroy(); };
    Click(ToolBar(), "New Disc");
    EXPECT_FALSE(window.IsAlive());
    window.tool_bar.EnableItem(1002, true); // these do nothing
    window.tool_bar.SelectTab(2);
    window.status_bar.SetPartText(0, "x");
    window.info_bar.ShowMessage("x", {});
    EXPECT_FALSE(window.info_bar.IsShown());
}

} // namespace
