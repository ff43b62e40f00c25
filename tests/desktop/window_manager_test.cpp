/*
 * Opens windows under a real window manager and compares what the library says of them with what
 * xprop and xwininfo report, while wmctrl and xdotool act as the person. A window is shown by open
 * and has usually to pass hasAppeared before a test goes on, because the manager takes it up some
 * time later. Guard notes what a window tells its delegate, in order. Some tests switch to another
 * window manager or to none. Sizes of the full screen are those of a screen of 1280 by 1024.
 */
#include "platform/ui/application.h"
#include "platform/ui/keyboard.h"
#include "support/desktop.h"
#include "x_server.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>

namespace {

using namespace platform;
using desktop::waitUntil;
using testing::HasSubstr;

constexpr unsigned kAll = kTitled | kClosable | kMiniaturizable | kResizable;

// Returns at once, before the window manager has dealt with the window; that gap is what some
// tests are about.
std::shared_ptr<Window> open(const Rect& content, unsigned style = kAll)
{
    auto window = std::make_shared<Window>(content, style);
    window->setContentView(std::make_shared<View>());
    window->makeKeyAndOrderFront();
    return window;
}

bool hasAppeared(const std::shared_ptr<Window>& window)
{
    // The manager sets WM_STATE when it has taken up the window. The library hears of that
    // separately, so both are waited for.
    return comesToSay("xprop -id " + idOf(*window) + " WM_STATE", "Normal") &&
           waitUntil([&] { return window->isOnScreen(); });
}

// The rectangle on the screen with all that the window manager has put round the window.
Rect outerRect(const Window& window)
{
    // A window manager puts a window into a frame window of its own, so the parent's rectangle
    // includes the title bar and borders. The id is the fourth word of the line that awk picks.
    const std::string frame = "$(xwininfo -children -id " + idOf(window) + " | awk '/Parent window id/ {print $4}')";
    std::istringstream lines(ask("xwininfo -id " + frame));
    Rect rect;
    for (std::string line; std::getline(lines, line);)
        for (const auto& [label, value] :
            {std::pair("Absolute upper-left X:", &rect.x), std::pair("Absolute upper-left Y:", &rect.y),
                std::pair("Width:", &rect.width), std::pair("Height:", &rect.height)})
            if (const size_t at = line.find(label); at != std::string::npos)
                *value = std::stod(line.substr(at + std::string(label).size()));
    return rect;
}

TEST(WindowManager, PutsWindowsWhereTheirFramesSay)
{
    const auto window = open({200, 150, 300, 200});
    // Taken before the window has appeared, and compared again afterwards: the frame must be right
    // from the start and not jump once the manager has added its own.
    const Rect before = window->framePixels();
    EXPECT_EQ(window->contentRect(), (Rect{200, 150, 300, 200}));
    EXPECT_LT(before.y, 150) << "the title bar is known before the window appears";
    ASSERT_TRUE(hasAppeared(window));
    EXPECT_EQ(window->framePixels(), before);
    EXPECT_EQ(outerRect(*window), before);

    // The rectangle includes the title bar and borders, so it is the outer one that must become
    // 400 by 300.
    window->setFramePixels({50, 60, 400, 300});
    EXPECT_TRUE(waitUntil([&] { return outerRect(*window) == Rect{50, 60, 400, 300}; }));
    EXPECT_EQ(window->framePixels(), (Rect{50, 60, 400, 300}));
    window->close();
}

TEST(WindowManager, HearsOfParentAndModalityThatComeAfterShowing)
{
    const auto main = open({100, 100, 500, 400});
    ASSERT_TRUE(hasAppeared(main));
    const auto dialog = open({200, 200, 200, 100}, kTitled | kClosable);
    // The dialog is already shown here, so its parent and the modal state must be passed on to the
    // window manager afterwards.
    main->addChildWindow(dialog);
    const auto session = Application::shared().beginModal(*dialog);
    ASSERT_TRUE(hasAppeared(dialog));
    char parent[32];
    // The id is decimal but xprop prints it in hexadecimal: 10485766 becomes 0xa00006.
    std::snprintf(parent, sizeof(parent), "0x%llx", std::stoull(idOf(*main)));
    EXPECT_THAT(ask("xprop -id " + idOf(*dialog) + " WM_TRANSIENT_FOR"), HasSubstr(parent));
    EXPECT_TRUE(comesToSay("xprop -id " + idOf(*dialog) + " _NET_WM_STATE", "_NET_WM_STATE_MODAL"));
    EXPECT_TRUE(waitUntil([&] { return dialog->isKey(); }));

    // Whoever goes to the main window is brought back.
    ask("wmctrl -i -a " + idOf(*main));
    EXPECT_TRUE(hasKeyboard(*dialog));
    EXPECT_TRUE(dialog->isKey());

    Application::shared().endModal(session);
    // The end of the session has to take the state away again while the dialog is still open.
    EXPECT_TRUE(waitUntil(
        [&] { return ask("xprop -id " + idOf(*dialog) + " _NET_WM_STATE").find("MODAL") == std::string::npos; }));
    dialog->close();
    // With the dialog closed, the keyboard goes back to its parent without anyone activating it.
    EXPECT_TRUE(waitUntil([&] { return main->isKey(); }));
    main->close();
}

// Refuses to close until may_close is set. Requests to close are counted apart, so they don't
// disturb the order of events in heard.
class Guard : public WindowDelegate {
public:
    bool may_close = false;
    int asked = 0;
    std::vector<std::string> heard;

    bool windowShouldClose(Window&) override
    {
        ++asked;
        return may_close;
    }
    void windowWillMiniaturize(Window&) override { heard.push_back("miniaturize"); }
    void windowDidDeminiaturize(Window&) override { heard.push_back("deminiaturize"); }
    void windowDidEnterFullScreen(Window&) override { heard.push_back("full screen"); }
    void windowWillExitFullScreen(Window&) override { heard.push_back("leaving"); }
    void windowDidExitFullScreen(Window&) override { heard.push_back("left"); }
};

TEST(WindowManager, KeepsPopUpsAboveAndPanelsWithTheirWindow)
{
    const auto main = open({100, 100, 300, 300});
    ASSERT_TRUE(hasAppeared(main));
    const auto panel = std::make_shared<Panel>(Rect{150, 150, 100, 100}, unsigned(kTitled | kClosable));
    panel->orderFront(); // over its window, which keeps the keyboard
    const auto pop_up = std::make_shared<Window>(Rect{200, 200, 50, 50}, unsigned(kTitled));
    // Set before the window is shown, so that it appears above the others at once.
    pop_up->setLevel(WindowLevel::PopUpMenu);
    pop_up->orderFront();
    ASSERT_TRUE(hasAppeared(panel) && hasAppeared(pop_up));
    EXPECT_THAT(ask("xprop -id " + idOf(*pop_up) + " _NET_WM_STATE"), HasSubstr("ABOVE"));
    // Nobody has named a parent for the panel, yet it must belong to a window for the manager to
    // keep them together.
    EXPECT_THAT(ask("xprop -id " + idOf(*panel) + " WM_TRANSIENT_FOR"), HasSubstr("0x"));
    // The panel asks not to be given the focus when it appears, which is why the main window still
    // has the keyboard below.
    EXPECT_THAT(ask("xprop -id " + idOf(*panel) + " _NET_WM_USER_TIME"), HasSubstr("= 0\n"));
    EXPECT_TRUE(hasKeyboard(*main));
    // The panel is converted because the elements of such a list must have one type.
    for (const std::shared_ptr<Window>& window : {main, pop_up, std::shared_ptr<Window>(panel)})
        window->close();
}

TEST(WindowManager, ClosesOnlyWhatMayBeClosed)
{
    // Lacks kClosable, so a request to close it must have no effect.
    const auto fixed = open({100, 100, 200, 100}, kTitled);
    const auto guarded = open({400, 100, 200, 100});
    const auto guard = std::make_shared<Guard>();
    guarded->setDelegate(guard);
    ASSERT_TRUE(hasAppeared(fixed) && hasAppeared(guarded));

    // Sent before the request to the guarded window. Waiting for that later one gives this one
    // time to arrive, so finding the window still there means something.
    ask("wmctrl -i -c " + idOf(*fixed));
    ask("wmctrl -i -c " + idOf(*guarded));
    EXPECT_TRUE(waitUntil([&] { return guard->asked == 1; }));
    EXPECT_TRUE(fixed->isVisible());
    EXPECT_TRUE(guarded->isVisible());
    EXPECT_THAT(ask("xprop -id " + idOf(*fixed) + " WM_STATE"), HasSubstr("Normal"));

    // The same request now goes through, which shows that it was the delegate's answer that kept
    // the window open.
    guard->may_close = true;
    ask("wmctrl -i -c " + idOf(*guarded));
    EXPECT_TRUE(waitUntil([&] { return !guarded->isVisible(); }));
    fixed->close();
}

TEST(WindowManager, MinimisesAndBringsBack)
{
    const auto window = open({100, 100, 200, 100});
    const auto guard = std::make_shared<Guard>();
    window->setDelegate(guard);
    ASSERT_TRUE(hasAppeared(window));
    Application::shared().hide();
    EXPECT_TRUE(comesToSay("xprop -id " + idOf(*window) + " WM_STATE", "Iconic"));
    EXPECT_TRUE(window->isMiniaturized());
    // A minimised window still counts as visible, but not as on the screen.
    EXPECT_TRUE(window->isVisible());
    EXPECT_FALSE(window->isOnScreen());
    // Comes from outside, as from a task bar, and must bring the window back without a call to the
    // library.
    ask("wmctrl -i -a " + idOf(*window));
    EXPECT_TRUE(waitUntil([&] { return !window->isMiniaturized() && window->isOnScreen(); }));
    // One call for each change, although the window was minimised by the library and brought back
    // by the manager.
    EXPECT_THAT(guard->heard, testing::ElementsAre("miniaturize", "deminiaturize"));
    window->close();
}

TEST(WindowManager, FullScreenAndBack)
{
    const auto window = open({100, 100, 200, 100});
    const auto guard = std::make_shared<Guard>();
    window->setDelegate(guard);
    ASSERT_TRUE(hasAppeared(window));
    window->setMinimumFrameSize({150, 90});
    const Rect before = window->framePixels();
    window->toggleFullScreen();
    ASSERT_TRUE(waitUntil([&] { return !guard->heard.empty(); }));
    EXPECT_THAT(ask("xprop -id " + idOf(*window) + " _NET_WM_STATE"), HasSubstr("FULLSCREEN"));
    // The content fills the whole screen, with no room left for a title bar.
    EXPECT_EQ(window->contentView()->bounds(), (Rect{0, 0, 1280, 1024}));
    window->toggleFullScreen();
    // Leaving is told twice, before and after, which makes three with the entering.
    ASSERT_TRUE(waitUntil([&] { return guard->heard.size() == 3; }));
    EXPECT_THAT(guard->heard, testing::ElementsAre("full screen", "leaving", "left"));
    EXPECT_TRUE(waitUntil([&] { return window->framePixels() == before; })) << window->framePixels().width;
    // The two -1 keep the position, and 10 by 10 is far too small. The frame must stop at 150 by
    // 90, so the smallest size set earlier still holds after the full screen.
    ask("wmctrl -i -r " + idOf(*window) + " -e 0,-1,-1,10,10");
    EXPECT_TRUE(waitUntil([&] { return window->framePixels().size() == Size{150, 90}; })) << "its smallest size";
    window->close();
}

// Most window managers refuse it to a dialog of another window.
TEST(WindowManager, GivesADialogTheFullScreen)
{
    // Runs the same steps under two window managers, one after the other.
    for (const std::vector<const char*>& manager : {std::vector{"openbox", "--sm-disable"}, {"xfwm4", "--compositor=off"}}) {
        SCOPED_TRACE(manager[0]);
        changeWindowManager(manager);
        const auto main = open({100, 100, 400, 300});
        ASSERT_TRUE(hasAppeared(main));
        const auto dialog = open({150, 150, 200, 100}, kTitled | kClosable | kResizable);
        main->addChildWindow(dialog);
        const auto session = Application::shared().beginModal(*dialog);
        ASSERT_TRUE(hasAppeared(dialog));
        const auto guard = std::make_shared<Guard>();
        dialog->setDelegate(guard);
        // Asks for the state and the parent together, since both are checked after the full
        // screen.
        const std::string properties = "xprop -id " + idOf(*dialog) + " _NET_WM_STATE WM_TRANSIENT_FOR";
        ASSERT_TRUE(comesToSay(properties, "_MODAL"));
        dialog->toggleFullScreen();
        EXPECT_TRUE(waitUntil([&] { return guard->heard.size() == 1; }));
        EXPECT_THAT(ask(properties), HasSubstr("FULLSCREEN"));
        EXPECT_EQ(dialog->contentView()->bounds(), (Rect{0, 0, 1280, 1024}));
        dialog->toggleFullScreen();
        EXPECT_TRUE(waitUntil([&] { return dialog->contentView()->bounds().size() == Size{200, 100}; }));
        // Back from the full screen, the dialog must be modal and belong to its parent; xprop
        // prints "window id #" when a parent is set.
        EXPECT_TRUE(comesToSay(properties, "_MODAL"));
        EXPECT_THAT(ask(properties), HasSubstr("window id #"));
        EXPECT_TRUE(waitUntil([&] { return guard->heard.size() == 3; }));
        EXPECT_THAT(guard->heard, testing::ElementsAre("full screen", "leaving", "left"));
        Application::shared().endModal(session);
        dialog->close();
        main->close();
    }
}

// Progress that has ended in the moment in which its window appears.
TEST(WindowManager, DoesNotKeepAWindowThatWasHiddenAtOnce)
{
    changeWindowManager({"xfwm4", "--compositor=off"});
    // Keeps the hidden windows alive, so that they vanish from the manager's list by orderOut and
    // not by being destroyed.
    std::vector<std::shared_ptr<Window>> windows;
    // Whether the hiding overlaps with the manager taking up the window is a matter of timing, so
    // it is tried a hundred times.
    for (int i = 0; i < 100; ++i) {
        windows.push_back(open({100, 100, 200, 100}, kTitled));
        desktop::handleEvents();
        windows.back()->orderOut();
    }
    const auto last = open({400, 100, 200, 100});
    ASSERT_TRUE(hasAppeared(last));
    // The manager lists a window per line, and just the last one may remain. A hidden window that
    // it still keeps would raise the count.
    EXPECT_TRUE(waitUntil([] { return ask("wmctrl -l | wc -l") == "1\n"; })) << ask("wmctrl -l");
    last->close();
}

// What it does without being told so, or doesn't do.
TEST(WindowManager, MayRefuseTheFullScreen)
{
    const auto window = open({100, 100, 200, 100});
    const auto guard = std::make_shared<Guard>();
    window->setDelegate(guard);
    ASSERT_TRUE(hasAppeared(window));
    // With no window manager running, nobody answers the request for the full screen.
    changeWindowManager({});
    window->toggleFullScreen();
    EXPECT_TRUE(waitUntil([&] { return !guard->heard.empty(); }));
    // The delegate hears that the window is not in full screen, without having been told that it
    // entered it.
    EXPECT_THAT(guard->heard, testing::ElementsAre("left"));
    EXPECT_FALSE(window->isFullScreen());
    window->close();
}

TEST(WindowManager, AWindowThatAppearsZoomedHasASizeToGoBackTo)
{
    const auto window = open({200, 150, 300, 200});
    const Rect before = window->framePixels();
    // Called before the window has appeared, so the library has to remember the old frame itself
    // for the way back.
    window->zoom();
    ASSERT_TRUE(hasAppeared(window));
    EXPECT_TRUE(waitUntil([&] { return window->framePixels().width == 1280; }));
    window->zoom();
    EXPECT_TRUE(waitUntil([&] { return window->framePixels() == before; }))
        << testing::PrintToString(window->framePixels());
    window->close();
}

TEST(WindowManager, ResizesWhileTheUserDoes)
{
    const auto window = open({100, 100, 200, 100});
    ASSERT_TRUE(hasAppeared(window));
    EXPECT_FALSE(window->inLiveResize());
    // The request comes through the window manager, as when somebody drags an edge.
    ask("wmctrl -i -r " + idOf(*window) + " -e 0,-1,-1,333,222");
    EXPECT_TRUE(waitUntil([&] { return window->contentView()->bounds() == Rect{0, 0, 333, 222}; }));
    // Read at once when the new size has arrived, because the state ends by itself soon
    // afterwards: nothing more is sent before the wait below.
    EXPECT_TRUE(window->inLiveResize());
    EXPECT_TRUE(waitUntil([&] { return !window->inLiveResize(); }));
    window->close();
}

TEST(WindowManager, MouseAndKeysOfTheServerArrive)
{
    class Seeing : public View {
    public:
        std::vector<std::string> heard;
        // Without this the view could not be given the keyboard, and keyDown would hear nothing.
        bool acceptsFirstResponder() const override { return true; }
        bool mouseDown(const Event& event) override
        {
            heard.push_back("down " + std::to_string(int(event.location.x)));
            return true;
        }
        bool mouseDragged(const Event& event) override
        {
            heard.push_back("drag " + std::to_string(int(event.location.x)));
            return true;
        }
        bool keyDown(const Event& event) override
        {
            heard.push_back("key " + std::to_string(event.keyCode) + " " + event.text);
            return true;
        }
    };
    const auto window = open({300, 300, 200, 100});
    const auto view = std::make_shared<Seeing>();
    window->setContentView(view);
    ASSERT_TRUE(hasAppeared(window));
    ASSERT_TRUE(hasKeyboard(*window));
    // The content begins at 300, so 310 is 10 inside it and 600 is 300, beyond its width of 200.
    // While the button is held, the view must still hear of the pointer out there.
    ask("xdotool mousemove 310 310 mousedown 1 mousemove 600 310 mouseup 1");
    EXPECT_TRUE(waitUntil([&] { return view->heard.size() == 2; })) << testing::PrintToString(view->heard);
    EXPECT_THAT(view->heard, testing::ElementsAre("down 10", "drag 300"));
    view->heard.clear();
    ask("xdotool key a shift+b");
    EXPECT_TRUE(waitUntil([&] { return view->heard.size() == 2; }));
    // The text follows Shift but the code stays that of the key. Pressing Shift adds no entry of
    // its own.
    EXPECT_THAT(view->heard, testing::ElementsAre("key 0 a", "key 11 B"));
    window->close();
}

TEST(WindowManager, ShortcutsWorkOnALayoutWithoutLatinLetters)
{
    const auto window = open({300, 300, 200, 100});
    ASSERT_TRUE(hasAppeared(window));
    EXPECT_EQ(characterOfKey(1), u's');
    ask("setxkbmap ru");
    EXPECT_TRUE(waitUntil([&] { return characterOfKey(1) == u'ы'; }));
    // With Ctrl the key gives the Latin letter at its place, so that shortcuts still work; without
    // it, the Cyrillic one.
    EXPECT_EQ(characterOfKey(1, kCtrl), u's');
    EXPECT_EQ(keyOfCharacter(u'ы'), 1);
    ask("setxkbmap fr");
    EXPECT_TRUE(waitUntil([&] { return characterOfKey(0) == u'q'; }));
    // French has Latin letters of its own, so here Ctrl keeps the layout's q and doesn't fall back
    // to the a of the US layout.
    EXPECT_EQ(characterOfKey(0, kCtrl), u'q');
    ask("setxkbmap us");
    window->close();
}

} // namespace
