/*
 * Plays mouse, wheel, keyboard and file drops into a window and checks what reaches the handlers,
 * controls and scroller on its views. Events go in as points of the window and come out as pixels
 * of the view, so at scale 2 a handler hears twice the distance from its view's corner. The mouse
 * tests use a recorder on each of two views; its list keeps growing, so a test clears it before
 * the step it wants to check. Who hears an event depends on what came before: a held button or a
 * capture outranks the place of the pointer.
 */
#include "image/buffers/image_buffer.h"
#include "platform/ui/view.h"
#include "support/desktop.h"
#include "windows/dragging/drag_drop_handler.h"
#include "windows/mouse_capture.h"
#include "windows/mouse_handler.h"
#include "windows/paint_control_view.h"
#include "windows/scroll_view.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>
#include <sstream>

namespace {

using desktop::Button;
using platform::Rect;
using testing::ElementsAre;

// Writes each event down as one string in the order of arrival, so that a test can compare whole
// sequences. Positions are left out of enter, leave and wheel.
class Mouse : public LMouseHandler {
public:
    std::vector<std::string> heard;
    // Runs inside the event call, which lets a test end the window in the middle of an event.
    // While it is empty, events are only recorded.
    std::function<void(const std::string&)> action;

    void OnMouseEnter() override { Note("enter"); }
    void OnMouseLeave() override { Note("leave"); }
    void OnMouseMove(int32_t x, int32_t y) override { Note("move", x, y); }
    void OnLButtonDown(int32_t x, int32_t y) override { Note("down", x, y); }
    void OnLButtonDblClk(int32_t x, int32_t y) override { Note("double", x, y); }
    void OnLButtonUp(int32_t x, int32_t y) override { Note("up", x, y); }
    void OnRButtonDown(int32_t x, int32_t y) override { Note("right down", x, y); }
    void OnRButtonUp(int32_t x, int32_t y) override { Note("right up", x, y); }
    void OnMouseWheel(int32_t, int32_t, int32_t delta) override { Note("wheel " + std::to_string(delta)); }

private:
    void Note(const std::string& what, int32_t x, int32_t y)
    {
        std::ostringstream text;
        text << what << " " << x << "," << y;
        Note(text.str());
    }
    void Note(const std::string& what)
    {
        // Recorded before the action runs, since no member may be touched after it.
        heard.push_back(what);
        if (const auto copy = action) // this handler may go
            copy(what);
    }
};

// A window of scale 2 with two views of 50 x 50 points, at 10,10 and 110,10.
class Views : public testing::Test {
protected:
    Views()
    {
        window.Open(400, 300);
        native().setFrame({100, 100, 400, 300});
        for (double x : {10, 110}) {
            auto view = std::make_shared<LViewBase>(Rect{x, 10, 50, 50});
            window.ContentView()->addSubview(view);
            (x == 10 ? left_view : right_view) = view;
        }
        // The pointer is parked outside both views before the handlers are attached, so the lists
        // start empty and the first event over a view brings an "enter".
        desktop::moveTo(native(), {300, 200});
        left.Attach(left_view.get());
        right.Attach(right_view.get());
    }

    platform::Window& native() { return *window.GetNativeWindow(); }

    // Members go in reverse order: the handlers first, while their views and the window still
    // exist.
    TestWindow window;
    std::shared_ptr<LViewBase> left_view;
    std::shared_ptr<LViewBase> right_view;
    Mouse left;
    Mouse right;
};

TEST_F(Views, TellTheMouseInTheirOwnPixels)
{
    // The left view starts at 10,10, so 15,12 is 5,2 points into it, which is pixel 10,4.
    desktop::click(native(), {15, 12});
    EXPECT_THAT(left.heard, ElementsAre("enter", "move 10,4", "down 10,4", "up 10,4"));
    left.heard.clear();
    desktop::click(native(), {15, 12});
    EXPECT_THAT(left.heard, testing::Contains("double 10,4"));
    left.heard.clear();
    desktop::click(native(), {20, 20}, Button::Right);
    EXPECT_THAT(left.heard, testing::IsSupersetOf({"right down 20,20", "right up 20,20"}));
    left.heard.clear();
    // With the logo key held, the left button is told as the right one.
    desktop::click(native(), {20, 20}, Button::Left, platform::kLogoKey);
    EXPECT_THAT(left.heard, testing::IsSupersetOf({"right down 20,20", "right up 20,20"}));
    left.heard.clear();
    // Two steps down give -16, 8 for each. The pointer is already at 20,20, so no move comes
    // first.
    desktop::turnWheel(native(), {20, 20}, -2);
    EXPECT_THAT(left.heard, ElementsAre("wheel -16"));
    EXPECT_THAT(right.heard, ElementsAre());
}

TEST_F(Views, ADragStaysWithThePressedOne)
{
    desktop::press(native(), {15, 15});
    left.heard.clear();
    // This is over the right view, but the pressed one hears it in its own pixels: (115 - 10) * 2
    // = 210.
    desktop::moveTo(native(), {115, 15});
    EXPECT_EQ(LViewBase::draggedView(), left_view.get());
    EXPECT_THAT(left.heard, ElementsAre("move 210,10"));
    EXPECT_THAT(right.heard, ElementsAre()) << "another view is being dragged";
    // The "leave" waits for the release, though the pointer went out of the view during the drag.
    desktop::release(native(), {115, 15});
    EXPECT_THAT(left.heard, ElementsAre("move 210,10", "up 210,10", "leave"));
    EXPECT_EQ(LViewBase::draggedView(), nullptr);
    desktop::moveTo(native(), {116, 15});
    EXPECT_THAT(right.heard, ElementsAre("enter", "move 12,10"));
}

TEST_F(Views, ADragGoesOnWhenTheOtherButtonIsClicked)
{
    // At 15 the pointer stays in the pressed view, at 115 it is over the other one.
    for (const double x : {15, 115}) {
        desktop::press(native(), {15, 15});
        desktop::moveTo(native(), {x, 15});
        left.heard.clear();
        // The left button is still held here. If this click ended the drag, the "up " of the
        // release below would be lost; "right up" doesn't match that prefix.
        desktop::click(native(), {x, 15}, Button::Right);
        desktop::release(native(), {x, 15});
        EXPECT_THAT(left.heard, testing::Contains(testing::StartsWith("up ")));
        EXPECT_THAT(right.heard, ElementsAre());
        desktop::moveTo(native(), {115, 16});
        EXPECT_THAT(right.heard, testing::Contains("enter"));
        desktop::moveTo(native(), {300, 200});
        right.heard.clear();
    }
}

TEST_F(Views, ACaptureTakesTheMouseFromAllOthers)
{
    auto& capture = LMouseCapture::sharedMouseCapture();
    // The view given here sets the pixels that the holder hears: 116 becomes (116 - 10) * 2 = 212,
    // although the pointer is over the right view.
    capture.setCapture(&left, *left_view);
    desktop::press(native(), {115, 15});
    desktop::moveTo(native(), {116, 15});
    desktop::release(native(), {116, 15});
    EXPECT_THAT(left.heard, testing::IsSupersetOf({"move 212,10", "up 212,10"}));
    EXPECT_THAT(right.heard, ElementsAre());
    desktop::press(native(), {15, 15});
    desktop::moveTo(native(), {300, 200});
    desktop::release(native(), {300, 200});
    EXPECT_THAT(left.heard, testing::IsSupersetOf({"enter", "leave"}));

    // It ends when the window loses the keyboard, and with its holder.
    TestWindow other;
    other.Open();
    EXPECT_EQ(capture.getCapture(), nullptr);
    {
        Mouse short_lived;
        capture.setCapture(&short_lived, *left_view);
    }
    EXPECT_EQ(capture.getCapture(), nullptr);

    // And with its view.
    capture.setCapture(&left, *left_view);
    // Leaving the window isn't enough for the view to go, as the fixture shares it; its reference
    // has to be dropped too.
    left_view->removeFromSuperview();
    left_view = nullptr;
    desktop::handleEvents();
    EXPECT_EQ(capture.getCapture(), nullptr);
}

TEST_F(Views, HearOfAPointerThatIsThereWithoutMoving)
{
    desktop::enter(native(), {15, 15});
    EXPECT_THAT(left.heard, ElementsAre("enter"));
}

TEST_F(Views, MayEndTheirWindowOnAnyMouseEvent)
{
    // Raised before each click, so the rounds use 6 to 10 and no two of them click at the same
    // spot.
    double x = 5;
    for (const std::string event : {"enter", "move", "down", "up", "wheel"}) {
        SCOPED_TRACE(event);
        auto short_lived = std::make_unique<TestWindow>();
        short_lived->Open();
        // Shared, because the click goes on sending events to the native window after the action
        // has deleted the TestWindow.
        const auto held = short_lived->GetNativeWindow()->shared<platform::Window>();
        Mouse mouse;
        mouse.Attach(short_lived->ContentView());
        mouse.action = [&](const std::string& heard) {
            if (heard.starts_with(event))
                short_lived.reset();
        };
        desktop::click(*held, {++x, 5});
        // Only the "wheel" round still has its window here; the others lose it during the click.
        if (short_lived)
            desktop::turnWheel(*held, {x, 5}, 1);
        EXPECT_FALSE(short_lived);
    }
}

// Paint only counts and draws nothing, so a colour seen in the control's place can't come from it.
class Painted : public LPaintControl {
public:
    int paints = 0;
    std::vector<bool> shown;
    std::string typed;

    void Paint(LPaintContext&) override { ++paints; }
    void OnShowChanged(bool is_shown) override { shown.push_back(is_shown); }
    bool OnChar(char character) override
    {
        typed += character;
        return true;
    }
};

TEST_F(Views, APaintedControlFollowsItsView)
{
    const auto view = std::make_shared<LPaintControlView>(Rect{0, 70, 100, 20}, 5);
    window.ContentView()->addSubview(view);
    Painted control;
    control.Attach(&window, 5);
    EXPECT_EQ(LPaintControlFromView(window.GetItem(5)), &control);
    // Reading a pixel makes the window paint. This one lies in the view, which reaches from 70 to
    // 90.
    desktop::colorAt(native(), {5, 75});
    EXPECT_GT(control.paints, 0);
    view->setHidden(true);
    view->setHidden(false);
    EXPECT_THAT(control.shown, ElementsAre(false, true));
    desktop::click(*view);
    desktop::type(native(), "x");
    EXPECT_EQ(control.typed, "x");

    // A picture may stand in for what it paints.
    LImageBuffer red(LImageFormat(LPixelFormat::BGRA32, 1, 1));
    red.FillColor(0xFFFF0000);
    LGuiImage image;
    image.SetFromImageBuffer(red);
    control.paints = 0;
    view->updateLayerWithImage(image, 255);
    // The picture of one pixel is stretched over the view and replaces Paint, so the count stays
    // at 0 until an empty picture is set.
    EXPECT_EQ(desktop::colorAt(native(), {5, 75}), (desktop::Color{255, 0, 0}));
    EXPECT_EQ(control.paints, 0);
    view->updateLayerWithImage({}, 255);
    desktop::colorAt(native(), {5, 75});
    EXPECT_GT(control.paints, 0);

    window.Destroy();
    EXPECT_EQ(control.View(), nullptr);
}

TEST_F(Views, FilesMayBeDroppedAnywhereOnAWindow)
{
    class Taker : public LDragDropHandler {
    public:
        std::vector<std::string> paths;
        void OnDrop(const std::vector<std::string>& dropped, platform::Point) override { paths = dropped; }
    };
    EXPECT_FALSE(desktop::dropFiles(native(), {15, 15}, {"/tmp/a"}));
    Taker taker;
    window.ContentView()->setDragDropHandler(&taker);
    // The drop is over the left view, yet the handler of the content view gets it.
    EXPECT_TRUE(desktop::dropFiles(native(), {15, 15}, {"/tmp/a", "/tmp/b"}));
    EXPECT_THAT(taker.paths, ElementsAre("/tmp/a", "/tmp/b"));
    // The window outlasts the local taker, so the pointer is taken back first.
    window.ContentView()->setDragDropHandler(nullptr);
}

TEST_F(Views, AControlIsFoundByItsId)
{
    // The search for an id goes into a group but not into a plain view: 2 is found in the group, 3
    // inside view 2 isn't.
    class Group : public platform::View, public LControlGroup {};
    const auto group = std::make_shared<Group>();
    const auto inner = std::make_shared<platform::View>();
    const auto deeper = std::make_shared<platform::View>();
    group->setTag(1);
    inner->setTag(2);
    deeper->setTag(3);
    inner->addSubview(deeper);
    group->addSubview(inner);
    window.ContentView()->addSubview(group);
    EXPECT_EQ(window.GetItem(1), group.get());
    EXPECT_EQ(window.GetItem(2), inner.get());
    EXPECT_EQ(window.GetItem(3), nullptr);

    // Items are placed in pixels and frames are in points, so 20, 40, 100, 60 is halved.
    window.SetItemRect(1, 20, 40, 100, 60);
    EXPECT_EQ(group->frame(), (Rect{10, 20, 50, 30}));
    window.MoveItemBy(1, 2, -2);
    EXPECT_EQ(window.GetItemRect(1), (LRectangle{22, 38, 122, 98}));
    window.ShowItemRange(1, 3, false);
    EXPECT_FALSE(window.IsViewVisible(inner.get()));
}

TEST_F(Views, AScrollViewShowsWhatIsLarger)
{
    LScrollView scroller;
    scroller.AttachToControl(&window, 0);
    ASSERT_TRUE(scroller.DocumentView());
    scroller.SetRect(0, 0, 200, 100);
    // In pixels, 400 is more than the 100 on show and 150 fits beside the vertical scroller. The
    // document view is in points, so its height is 400 / 2 = 200.
    scroller.SetContentSize(150, 400);
    EXPECT_TRUE(scroller.IsVerticalScrollerShown());
    EXPECT_FALSE(scroller.IsHorizontalScrollerShown());
    EXPECT_LT(scroller.VisibleSize().width, 200);
    EXPECT_EQ(scroller.DocumentView()->frame().height, 200);
    scroller.ScrollToY(60);
    EXPECT_EQ(scroller.NativeScrollView()->documentVisibleRect().y, 30);

    // While the window is disabled it can't be scrolled either.
    LNativeScrollView& view = *scroller.NativeScrollView();
    // Turned once while enabled, to show that the wheel works at this spot; otherwise the
    // standstill below would prove nothing.
    desktop::turnWheel(native(), {50, 25}, -1);
    const double y = view.documentVisibleRect().y;
    EXPECT_GT(y, 30);
    window.ContentView()->setEnabled(false);
    desktop::turnWheel(native(), {50, 25}, -1);
    EXPECT_EQ(view.documentVisibleRect().y, y);
    window.ContentView()->setEnabled(true);

    scroller.Detach();
    EXPECT_EQ(scroller.NativeScrollView(), nullptr);
}

} // namespace
