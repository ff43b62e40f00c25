/*
 * Opens real windows, clicks, scrolls, resizes and closes them, and checks what embedded pages,
 * property sheets and tool windows then report. A dialog that blocks is steered by a callback
 * given to WhenModal beforehand, because the call that opens it returns only once the callback has
 * ended it. Several tests destroy a host, a page or a sheet while the others still live, so the
 * order of declarations and calls in them is part of what is tested.
 */
#include "controls/property_sheet.h"
#include "during_modal.h"
#include "windows/content_view.h"
#include "windows/dialogs/tool_window.h"
#include "windows/paint_control_view.h"
#include "windows/test_window.h"

#include <gtest/gtest.h>

using platform::Window;

namespace {

constexpr int32_t kText = 5;

// The page has one text, which the layout places, and one button, which it doesn't. The layout
// gets needs in OnInitDialog, so a test that wants other needs sets them before Create.
class Page : public LEmbeddedWindow {
public:
    using LEmbeddedWindow::LEmbeddedWindow;

    LGUILayoutSize needs;
    int32_t last_command = 0;

    void OnInitDialog() override
    {
        CreateStaticText(kText, "A text");
        CreatePushButton(6, "Press");
        Layout().Add<LGUILayoutControl>(kText, needs);
    }
    // The command is noted first and then goes on to the base class. Without that second step the
    // page would swallow the help command that its host has to receive.
    void OnCommand(int32_t command, int32_t extra) override
    {
        last_command = command;
        LEmbeddedWindow::OnCommand(command, extra);
    }
};

class EmbeddedWindow : public testing::Test {
protected:
    EmbeddedWindow() { window.Open(600, 500); }

    TestWindow window;
};

TEST_F(EmbeddedWindow, GetsItsOwnCommandsAndPassesOnHelp)
{
    Page page;
    page.Create(window, 300, 200);
    EXPECT_TRUE(page.IsAlive());
    EXPECT_TRUE(page.IsVisible());
    // Only the text is in the layout, so the button gets its rectangle by hand before it is
    // clicked.
    page.SetItemRect(6, 10, 50, 100, 40);
    Press(*window.GetNativeWindow(), "Press");
    EXPECT_EQ(page.last_command, 6);
    page.SendCommand(kCommandHelp);
    // The host's count is read after the waiting events were handled, so help need not arrive
    // within SendCommand itself.
    desktop::handleEvents();
    EXPECT_EQ(window.Count("help"), 1);

    page.Destroy();
    EXPECT_FALSE(page.IsAlive());
    page.Create(window, 300, 200);
    EXPECT_TRUE(page.IsAlive()) << "it can be shown again";
}

TEST_F(EmbeddedWindow, CountsTheRectanglesOfControlsFromItsOwnCorner)
{
    Page page(false, true);
    page.Create(window, 300, 200);
    page.SetRect(40, 70, 300, 200);
    // A content height of 1000 is far more than the 200 of the page, which gives the wheel
    // something to scroll.
    page.SetContentSize(280, 1000);
    page.SetItemRect(kText, 10, 50, 100, 40);
    // The rectangle is set as corner and size but read back as edges: 10 + 100 gives 110, and 50 +
    // 40 gives 90.
    EXPECT_EQ(page.GetItemRect(kText), (LRectangle{10, 50, 110, 90}));
    // The wheel turns at a point inside the page, whose corner was moved to 40, 70. Scrolling must
    // not show in the rectangle, so a caller can read it and set it again at any scroll position.
    desktop::turnWheel(*window.GetNativeWindow(), {100, 150}, -3);
    EXPECT_EQ(page.GetItemRect(kText), (LRectangle{10, 50, 110, 90})) << "scrolled";
}

TEST_F(EmbeddedWindow, ScrollsWhatIsLargerThanItsRoom)
{
    Page page(false, true);
    // A height of 700 doesn't fit into the 400 of the page, so it has to scroll. The text may
    // stretch beyond its width of 100 and is expected to fill what is visible.
    page.needs = {.width = 100, .height = 700, .hStretch = 100, .vStretch = 100};
    page.Create(window, 300, 400);
    // How wide the scroller is depends on the platform, so the expectations below use the measured
    // width and not a number.
    const LPixelSize visible = page.GetVisibleSize();
    EXPECT_LT(visible.width, 300) << "the scroller takes its room";
    EXPECT_EQ(page.GetContentSize(), (LPixelSize{visible.width, 700}));
    EXPECT_EQ(page.GetItemRect(kText).Width(), visible.width);
    EXPECT_EQ(page.GetClientWidth(), 300);
    EXPECT_EQ(page.GetClientHeight(), 400);
    EXPECT_EQ(
        desktop::colorAt(*window.GetNativeWindow(), {30, 150}), desktop::colorAt(*window.GetNativeWindow(), {290, 240}))
        << "it has no background of its own";

    // Now 800 is more than the 700 that are needed, so the whole width of 300 is free for the text
    // again.
    page.SetRect(0, 0, 300, 800);
    EXPECT_EQ(page.GetVisibleSize(), (LPixelSize{300, 800}));
    EXPECT_EQ(page.GetItemRect(kText).Width(), 300) << "the scroller has gone";
}

// Without scrollers the larger of room and need counts in each direction: 600 is needed of 400 in
// width, so the page grows to 600, while 100 of 200 in height leaves it at 200.
TEST_F(EmbeddedWindow, GrowsWithoutScrollers)
{
    Page page;
    page.needs = {.width = 600, .height = 100};
    page.Create(window, 400, 200);
    EXPECT_EQ(page.GetClientSize(), (LPixelSize{600, 200}));
    // A width of 0 asks for nothing, and the page is then expected to be as wide as the client
    // area of its host.
    page.SetContentSize(0, 250);
    EXPECT_EQ(page.GetClientSize().width, window.GetClientSize().width);
}

// Neither the host nor a painted control may keep a pointer to what has gone.
TEST_F(EmbeddedWindow, EndsBeforeOrAfterItsHost)
{
    struct Painted : LPaintControl {
        void Paint(LPaintContext&) override {}
    } painted;
    // The page is on the heap so that it can end before the painted control and the window, both
    // of which stay in scope.
    auto page = std::make_unique<Page>();
    page->Create(window, 300, 200);
    // The control is attached by the number 7 that this view carries, so the view has to be in the
    // page first.
    page->ContentView()->addSubview(std::make_shared<LPaintControlView>(platform::Rect{0, 0, 50, 50}, 7));
    painted.Attach(page.get(), 7);
    EXPECT_EQ(painted.Window(), page.get());
    page.reset();
    EXPECT_EQ(painted.Window(), nullptr);
    // The control has no window any more, and a call on it must do nothing. The redraw and the
    // events after it would reach a pointer that the host had kept to the page.
    painted.Invalidate();
    window.Redraw();
    desktop::handleEvents();

    // Now the other order: the host goes first and the page object stays. It must take calls while
    // it isn't alive, and can be created again once the same window has been opened anew.
    Page survivor(true, true);
    survivor.Create(window, 300, 200);
    window.Destroy();
    desktop::handleEvents();
    EXPECT_FALSE(survivor.IsAlive());
    survivor.SetRect(0, 0, 10, 10);
    survivor.SetContentSize(10, 10);
    survivor.Relayout();
    window.Open();
    survivor.Create(window, 100, 100);
    EXPECT_TRUE(survivor.IsAlive());
}

TEST_F(EmbeddedWindow, EndsTheDialogThatItIsIn)
{
    // The page is created while the dialog is being set up, so it is alive by the time the modal
    // callback looks at it.
    class Host : public LDialog {
    public:
        Page page;
        void OnInitDialog() override { page.Create(*this, 100, 100); }
    } host;
    // The second turn shows that the same host and page can run again after they have ended.
    for (int i = 0; i < 2; ++i) {
        WhenModal([&](Window&) {
            EXPECT_TRUE(host.page.IsAlive());
            // The first command decides. OK sent to the page ends the dialog around it, and the
            // Cancel that follows must not turn the result into false.
            host.page.SendCommand(kCommandOK);
            host.SendCommand(kCommandCancel);
        });
        EXPECT_TRUE(host.DoModalSized(window.ContentView(), 100, 100));
    }
}

// The pages of a sheet write to one log that they only refer to, which shows the order of calls
// across pages. The log must outlive them, so it is declared before them.
class SheetPage : public LPropertyPage {
public:
    SheetPage(std::string name, std::vector<std::string>& log) : LPropertyPage(300, 150), m_name(name), m_log(log) {}

    void OnActivate() override { m_log.push_back(m_name + " shown"); }
    void OnDeactivate() override { m_log.push_back(m_name + " hidden"); }
    void OnDestroy() override { m_log.push_back(m_name + " ends"); }

private:
    std::string m_name;
    std::vector<std::string>& m_log;
};

TEST(PropertySheet, ShowsOnePageAtATime)
{
    std::vector<std::string> log;
    SheetPage general("general", log), sound("sound", log);
    LPropertySheet sheet;
    sheet.AddPage("General", general);
    sheet.AddPage("Sound", sound);
    WhenModal([&](Window&) {
        EXPECT_EQ(sheet.CurrentPage(), &general);
        // The page was made with a height of 150 before scaling. At a factor of 2 it must be at
        // least 300 high.
        EXPECT_GE(general.GetClientSize().height, int32_t(150 * sheet.GetScaleFactor()));
        // Pages are counted from 0 in the order in which they were added, so 1 is the sound page.
        sheet.TabSelect(100, 1);
        EXPECT_EQ(sheet.CurrentPage(), &sound);
        EXPECT_FALSE(general.IsVisible());
        EXPECT_TRUE(sound.IsVisible());
        // Closing a page ends the whole sheet, and DoModalSized then returns false.
        sound.Close();
    });
    EXPECT_FALSE(sheet.DoModalSized(nullptr, 200, 200));
    // The switch only hides the general page. Both pages end together with the sheet, in the order
    // in which they were added.
    EXPECT_EQ(log,
        (std::vector<std::string>{"general shown", "general hidden", "sound shown", "general ends", "sound ends"}));
}

TEST(PropertySheet, MayGoWithTheChangeOfItsPage)
{
    // The sheet is deleted in the middle of a page change, once by the page that is left and once
    // by the page that is entered.
    for (const bool by_the_old_page : {true, false}) {
        struct Page : LPropertyPage {
            using LPropertyPage::LPropertyPage;
            // Both start as functions that do nothing, since only one of them is replaced in each
            // turn and calling an empty std::function throws.
            std::function<void()> on_activate = [] {}, on_deactivate = [] {};
            void OnActivate() override { on_activate(); }
            void OnDeactivate() override { on_deactivate(); }
        } general(300, 150), sound(300, 150);
        // The sheet deletes itself through the callback below, so it can't be a local variable,
        // and nothing may use the pointer after DoModalSized.
        auto* const sheet = new LPropertySheet;
        sheet->AddPage("General", general);
        sheet->AddPage("Sound", sound);
        (by_the_old_page ? general.on_deactivate : sound.on_activate) = [&] {
            // At both moments the change isn't complete: the old page still counts as activated
            // and the new one doesn't yet.
            EXPECT_TRUE(general.WasActivated());
            EXPECT_FALSE(sound.WasActivated());
            delete sheet;
        };
        WhenModal([&](Window&) { sheet->TabSelect(100, 1); });
        EXPECT_FALSE(sheet->DoModalSized(nullptr, 200, 200));
        EXPECT_FALSE(general.IsAlive());
        general.Close(); // it finds no sheet
    }
}

class ToolWindow : public testing::Test {
protected:
    // Unlike the dialogs above, DoModal returns here while the tool window is still open, so each
    // test starts with a visible one. The tool is declared after the window and therefore
    // destroyed before it.
    ToolWindow()
    {
        window.Open();
        EXPECT_TRUE(tool.DoModal(window.ContentView(), {.title = "About", .width = 200, .height = 100}));
    }

    TestWindow window;
    LToolWindow tool;
};

TEST_F(ToolWindow, FollowsItsOwner)
{
    EXPECT_TRUE(tool.IsVisible());
    EXPECT_EQ(platform::Application::shared().modalWindow(), nullptr);
    // The notice is given to the view directly, so the test doesn't depend on a window manager
    // that really miniaturises.
    window.ContentView()->notify(LWindowNotice::WillMiniaturize);
    EXPECT_FALSE(tool.IsVisible());
    window.ContentView()->notify(LWindowNotice::DidDeminiaturize);
    EXPECT_TRUE(tool.IsVisible());
    window.Close();
    EXPECT_FALSE(tool.IsAlive());
}

TEST_F(ToolWindow, ClosesWhenThePersonTurnsElsewhere)
{
    for (const auto& turn_away : std::vector<std::function<void()>>{
             [&] { window.GetNativeWindow()->makeKey(); },
             [&] { window.ContentView()->notify(LWindowNotice::Resizing); },
             [&] { window.ContentView()->notify(LWindowNotice::WillMiniaturize); },
         }) {
        // Each way of turning elsewhere closes the tool, so every turn opens it anew.
        tool.DoModal(window.ContentView(), {.title = "About", .width = 200, .height = 100});
        tool.SetAutoClose(true);
        turn_away();
        EXPECT_FALSE(tool.IsAlive());
    }

    tool.SetAutoClose(true);
    // Auto close is already on while the tool opens. The owner loses the keyboard to the tool
    // itself, and that must not count as turning elsewhere.
    tool.DoModal(window.ContentView(), {.title = "About", .width = 200, .height = 100});
    window.ContentView()->notify(LWindowNotice::ResignedKey);
    EXPECT_TRUE(tool.IsAlive()) << "it has taken the keyboard itself";
}

TEST_F(ToolWindow, StaysWhenItHasAButtonToMiniaturise)
{
    // With this style the tool stays visible on the same notice that hides it in FollowsItsOwner.
    tool.GetNativeWindow()->setStyle(tool.GetNativeWindow()->style() | platform::kMiniaturizable);
    window.ContentView()->notify(LWindowNotice::WillMiniaturize);
    EXPECT_TRUE(tool.IsVisible());
}

} // namespace
