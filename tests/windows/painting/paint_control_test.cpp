/*
 * Binds painted controls to a view in a real window and checks what the screen shows and which
 * calls the controls get. The fixture opens the window with a view of id 7; a test attaches a
 * control to that id, acts on the view, the control or the mouse, and reads colours back with
 * At(). At() and the mouse positions are in points, while the controls work in pixels, so Pixels()
 * converts expected values. Controls are local to the test body and therefore go before the
 * fixture's window and view, unless a test ends those earlier.
 */
#include "image/buffers/image_buffer.h"
#include "painting/paint_context.h"
#include "platform/graphics/desktop.h"
#include "platform/ui/application.h"
#include "support/desktop.h"
#include "windows/mouse_capture.h"
#include "windows/paint_control_view.h"
#include "windows/painting/picture_controls.h"
#include "windows/painting/small_controls.h"
#include "windows/painting/view_background.h"
#include "windows/scroll_view.h"
#include "windows/timer_owner.h"
#include "windows/window.h"

#include <gtest/gtest.h>

namespace {

constexpr desktop::Color kRed{255, 0, 0};

// A window with one view for a painted control at (50, 40), 100 x 60 points large.
struct PaintControls : testing::Test {
    // The application has to exist before the first window. Events are handled at the end so that
    // the window has been shown before a test reads from the screen.
    PaintControls()
    {
        platform::Application::shared();
        window = std::make_unique<LWindow>();
        window->CreateResizableWindow(800, 600, nullptr);
        view = std::make_shared<LPaintControlView>(platform::Rect{50, 40, 100, 60}, 7);
        window->ContentView()->addSubview(view);
        window->ShowModeless(nullptr, LWindow::ShowAt::CentredOnScreen, true);
        desktop::handleEvents();
    }

    // Counts from the corner of the view, so At(-50, -40) is the top left corner of the window's
    // content.
    desktop::Color At(double x, double y) { return desktop::colorAt(*window->GetNativeWindow(), {50 + x, 40 + y}); }

    int32_t Pixels(double points) { return LRoundPixels(points * window->GetScaleFactor()); }

    std::unique_ptr<LWindow> window;
    std::shared_ptr<LPaintControlView> view;
};

// Fills itself with red and records its paint area, its mouse moves and the number of its size
// changes. A left press takes the mouse capture. The using declaration opens the corner radius to
// the tests.
struct TestControl : LPaintControl {
    using LPaintControl::m_corner_radius;

    void Paint(LPaintContext& context) override
    {
        area = context.GetRectangle();
        context.FillRect(LGuiColor{255, 0, 0}, 0, 0, Size().width, Size().height);
    }
    void OnMouseMove(int32_t x, int32_t y) override { moves.push_back({x, y}); }
    void OnLButtonDown(int32_t, int32_t) override { SetCapture(); }
    void OnSize() override { ++sizes; }

    LRectangle area;
    std::vector<LPixelPoint> moves;
    int sizes = 0;
};

TEST_F(PaintControls, PaintInPixels)
{
    TestControl control;
    control.Attach(window.get(), 7);
    EXPECT_EQ(control.Size(), (LPixelSize{Pixels(100), Pixels(60)}));
    EXPECT_EQ(At(1, 1), kRed);
    EXPECT_EQ(At(99, 59), kRed);
    EXPECT_EQ(control.area, (LRectangle{0, 0, Pixels(100), Pixels(60)}));
    EXPECT_NE(At(101, 30), kRed);
    EXPECT_EQ(control.DialogUnitsX(2), LRoundPixels(2 * window->CharacterSize().widthPixels));

    // Sizes are compared in whole pixels: at a scale of 1, 100.2 points still round to 100, so
    // OnSize isn't called for it.
    view->setFrameSize({100.2, 60}); // not a pixel more
    EXPECT_EQ(control.sizes, 1);
    view->setFrameSize({110, 60});
    EXPECT_EQ(control.sizes, 2);
}

TEST_F(PaintControls, LookPaleWhenDisabledAndRoundWhenAsked)
{
    TestControl control;
    control.Attach(window.get(), 7);
    control.m_corner_radius = 20;
    // The radius is set as a plain field, so the repaint has to be asked for.
    control.Invalidate();
    EXPECT_NE(At(1, 1), kRed);
    EXPECT_EQ(At(50, 1), kRed);
    view->setEnabled(false);
    control.Invalidate();
    // Pure red has no green in it; a green above 80 shows that the colour has been mixed with a
    // lighter one.
    EXPECT_GT(At(50, 30).green, 80);
}

TEST_F(PaintControls, PaintInsideTheirPolygon)
{
    TestControl control;
    control.Attach(window.get(), 7);
    // The polygon is in pixels and keeps the upper left half. In points, (10, 10) gives 10/100 +
    // 10/60 = 0.27, below 1 and so inside; (90, 50) gives 1.73 and lies outside.
    view->setClipPolygon({{0, 0}, {Pixels(100), 0}, {0, Pixels(60)}});
    EXPECT_EQ(At(10, 10), kRed);
    EXPECT_NE(At(90, 50), kRed);
    // An empty polygon lifts the clipping; it doesn't hide everything.
    view->setClipPolygon({});
    EXPECT_EQ(At(90, 50), kRed);
}

TEST_F(PaintControls, AreBoundOnlyToTheirKindOfView)
{
    TestControl control;
    // No view has the id 8, so the control stays unbound, and its methods must cope with having
    // neither window nor view.
    control.Attach(window.get(), 8);
    EXPECT_EQ(control.Window(), nullptr);
    control.Invalidate(); // these do nothing
    control.SetCapture();
    EXPECT_FALSE(control.HasCapture());
    EXPECT_EQ(control.DialogUnitsX(1), 0);
    control.Attach(window.get(), 7);
    EXPECT_EQ(control.Window(), window.get());
    EXPECT_EQ(LPaintControlFromView(view.get()), &control);
    control.Detach();
    EXPECT_EQ(LPaintControlFromView(view.get()), nullptr);
}

TEST_F(PaintControls, OutliveTheirViewAndTheOtherWayRound)
{
    {
        TestControl short_lived;
        short_lived.Attach(window.get(), 7);
        // The control is destroyed while it holds the mouse. Its end must give up the capture and
        // unbind the view, or both would point to a control that is gone.
        short_lived.SetCapture();
    }
    EXPECT_EQ(LMouseCapture::sharedMouseCapture().getCapture(), nullptr);
    EXPECT_NE(At(50, 30), kRed);

    TestControl control;
    control.Attach(window.get(), 7);
    window->Destroy();
    // The fixture's own reference has to go as well, or it would keep the view alive.
    view.reset();
    desktop::handleEvents();
    EXPECT_EQ(control.View(), nullptr);
    control.Invalidate();
    control.Update();
}

TEST_F(PaintControls, HearOfTheMouseOutsideOnlyWhileTheyHoldIt)
{
    TestControl control;
    control.Attach(window.get(), 7);
    platform::Window& native = *window->GetNativeWindow();
    desktop::moveTo(native, {60, 50});
    // This lies outside the view and nobody holds the mouse, so the control must not hear of it.
    desktop::moveTo(native, {10, 10});
    ASSERT_EQ(control.moves.size(), 1u);
    EXPECT_EQ(control.moves[0], (LPixelPoint{Pixels(10), Pixels(10)}));
    // The press makes TestControl take the capture. From then on positions outside arrive too,
    // with negative coordinates: 45 - 50 = -5.
    desktop::press(native, {60, 50});
    EXPECT_TRUE(control.HasCapture());
    EXPECT_TRUE(control.IsMouseButtonDown(platform::MouseButton::Left));
    EXPECT_FALSE(control.IsMouseButtonDown(platform::MouseButton::Right));
    desktop::moveTo(native, {45, 50});
    EXPECT_EQ(control.moves.back(), (LPixelPoint{Pixels(-5), Pixels(10)}));
    desktop::release(native, {45, 50});
    control.ReleaseCapture();
}

TEST_F(PaintControls, TheirTimersEndWithTheirView)
{
    struct : TestControl, LTimerOwner {
        void OnTimer(int32_t) override { ++ticks; }
        int ticks = 0;
    } control;
    control.Attach(window.get(), 7);
    // Due at once, but it can't fire before events are handled, and Detach() comes first.
    control.SetTimer(1, 0);
    control.Detach();
    bool later = false;
    // This second timer proves that the loop ran long enough for the first to have fired if it
    // were still set.
    const platform::Token timer = platform::timer(20, [&] { later = true; });
    desktop::waitUntil([&] { return later; });
    EXPECT_EQ(control.ticks, 0);
}

// 500 pixels high, the upper 50 red.
struct Stripes : LScrollPaintControl {
    LPixelSize MeasureContent() override { return {50, 500}; }
    void PaintContent(LPaintContext& context, LPixelSize visible) override
    {
        seen = visible;
        // The content moves itself by the origin. At an origin of 40 the red stripe covers -40 to
        // 10, so 10 pixels of it are left in view.
        context.FillRect(LGuiColor{255, 0, 0}, 0, -GetOriginY(), 500, 50);
    }

    LPixelSize seen;
};

TEST_F(PaintControls, ScrollWhatIsLargerThanTheirView)
{
    // The id belongs to the scroll view, while the control paints in the document view inside it.
    // The frame matches the fixture's view, so At() still counts from the right corner.
    const auto scroll_view = std::make_shared<LNativeScrollView>(platform::Rect{50, 40, 100, 60}, 9);
    scroll_view->setDocumentView(std::make_shared<LPaintControlView>(platform::Rect{0, 0, 100, 60}, 0));
    window->ContentView()->addSubview(scroll_view);

    TestControl plain;
    plain.Attach(window.get(), 9); // what scrolls needs a control that can
    EXPECT_EQ(plain.View(), nullptr);

    Stripes stripes;
    stripes.Attach(window.get(), 9);
    ASSERT_TRUE(stripes.View());
    EXPECT_TRUE(stripes.IsVerticalScrollerShown());
    EXPECT_EQ(At(5, 5), kRed);
    EXPECT_EQ(stripes.seen, stripes.VisibleSize());
    stripes.ScrollToY(40);
    desktop::handleEvents();
    EXPECT_EQ(stripes.GetOriginY(), 40);
    EXPECT_EQ(At(5, 2), kRed);
    EXPECT_NE(At(5, 15), kRed);
}

TEST_F(PaintControls, ButtonsClickWhenTheMouseComesUp)
{
    LImageTextButton button;
    button.SetText("Title");
    button.Attach(window.get(), 7);
    int clicks = 0;
    // The click destroys the window of the button that is still handling it, and this must neither
    // fail nor count twice.
    button.onClick = [&] {
        ++clicks;
        window->Destroy();
    };
    EXPECT_NE(At(50, 5), At(101, 5));

    window->CreateButton(20, "Other");
    button.tipControl = 20;
    window->GetControlView(20)->setToolTip("What the picture does");
    desktop::moveTo(*window->GetNativeWindow(), {60, 50});
    EXPECT_NE(window->GetControlView(20)->toolTip(), "");
    desktop::moveTo(*window->GetNativeWindow(), {200, 200});
    // Leaving the button empties the text in the other control again.
    EXPECT_EQ(window->GetControlView(20)->toolTip(), "");

    desktop::click(*window->GetNativeWindow(), {60, 50});
    desktop::handleEvents();
    EXPECT_EQ(clicks, 1);
}

TEST_F(PaintControls, PicturesFillTheirControl)
{
    LImageBuffer red(LImageFormat(LPixelFormat::BGRA32, 2, 2));
    red.FillColor(0xFFFF0000);
    LGuiImage image;
    image.SetFromImageBuffer(red);
    LPictureControl picture;
    picture.Attach(window.get(), 7);
    // The picture is only 2 x 2 pixels, so red in both far corners shows that it was stretched
    // over the control.
    picture.SetImage(image);
    EXPECT_EQ(At(1, 1), kRed);
    EXPECT_EQ(At(99, 59), kRed);
    // Detached so that the next control can take the same view.
    picture.Detach();

    LGrayFillControl grey;
    grey.Attach(window.get(), 7);
    grey.Invalidate();
    EXPECT_EQ(At(50, 30), (desktop::Color{200, 200, 200}));
    grey.Detach();

    LTavrinLogoBackgroundControl emblem; // larger than the control
    emblem.Attach(window.get(), 7);
    emblem.Invalidate();
    const platform::Color window_color = platform::desktopColors().window;
    EXPECT_EQ(At(50, 30), (desktop::Color{window_color.red, window_color.green, window_color.blue}));
}

TEST_F(PaintControls, BackgroundsFollowTheWindow)
{
    {
        LViewBackground background;
        background.Attach(window.get());
        background.SetBrush(LGuiColor{255, 0, 0});
        EXPECT_EQ(At(-50, -40), kRed);
        background.SetGradient({255, 0, 0}, {0, 0, 255}, true);
        EXPECT_GT(At(-50, -40).red, 250);
        // Undoes the offset of At(): for a content height of 600 it asks for 559, which is 599 in
        // the window, the last row.
        EXPECT_GT(At(-50, window->ContentView()->bounds().height - 41).blue, 250);
        background.SetImage(LGuiImage());
        background.SetWindowColor();
        EXPECT_NE(At(-50, -40), kRed);
    }
    At(0, 0); // paints without it
}

} // namespace
