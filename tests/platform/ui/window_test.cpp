/*
 * Exercises windows together with the views in them: drawing, geometry and scale, closing, the
 * keyboard focus and scrolling. Most numbers rest on the two screens of the test setup, with scale
 * 2 up to pixel 2880 and scale 1 to the right of it. The delegate writes down what its window
 * tells it, and where the desktop has a part in something, the tests let its events be handled
 * before they look.
 */
#include "platform/ui/window.h"

#include "platform/graphics/canvas.h"
#include "platform/ui/button.h"
#include "platform/ui/menu.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/text_field.h"
#include "recorder.h"
#include "support/desktop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using namespace platform;
using testing::ElementsAre;

constexpr desktop::Color kRed = {255, 0, 0};

class RedView : public View {
public:
    using View::View;
    void draw(Canvas& canvas, const Rect&) override
    {
        canvas.setFillColor({255, 0, 0});
        canvas.fill(bounds());
    }
};

// Logs the calls of its window in their order. may_close is the answer to the question whether the
// window may close.
class LoggedDelegate : public WindowDelegate {
public:
    std::vector<std::string> log;
    bool may_close = true;

    void windowDidBecomeKey(Window&) override { log.push_back("key"); }
    void windowDidResignKey(Window&) override { log.push_back("not key"); }
    void windowDidResize(Window&, const Rect&) override { log.push_back("resized"); }
    void windowDidChangeScale(Window& window, double before) override
    {
        log.push_back("scale " + std::to_string(int(before)) + " to " + std::to_string(int(window.scale())));
    }
    bool windowShouldClose(Window&) override
    {
        log.push_back("close?");
        return may_close;
    }
    void windowWillClose(Window&) override { log.push_back("closes"); }
};

class Windows : public testing::Test {
protected:
    Windows() : window(openWindow()), delegate(std::make_shared<LoggedDelegate>()) { window->setDelegate(delegate); }
    // Some tests have closed the window by then, so closing it once more must do no harm.
    ~Windows() { window->close(); }

    std::shared_ptr<Window> window;
    std::shared_ptr<LoggedDelegate> delegate;
};

TEST_F(Windows, ShowTheirViewsOnWholePixels)
{
    window->contentView()->addSubview(std::make_shared<RedView>(Rect{10.3, 10, 50, 20}));
    window->contentView()->addSubview(std::make_shared<RedView>(Rect{60.3, 10, 50, 20}));
    // At scale 2 the left edge of 10.3 is pixel 20.6, which becomes 21. Pixel 22 is red here and
    // pixel 20 below isn't.
    EXPECT_EQ(desktop::colorAt(*window, {11, 11}), kRed);
    EXPECT_NE(desktop::colorAt(*window, {10, 11}), kRed);
    // The common edge of 60.3 is pixel 120.6 and becomes 121 for both views. Pixel 120 belongs to
    // the first and 121 to the second.
    EXPECT_EQ(desktop::colorAt(*window, {60, 29.5}), kRed) << "no gap between neighbours";
    EXPECT_EQ(desktop::colorAt(*window, {60.5, 29.5}), kRed);
    EXPECT_NE(desktop::colorAt(*window, {11, 30}), kRed);
}

TEST_F(Windows, KeepTheirContentInTheFrame)
{
    window->setFrame({50, 60, 400, 300});
    EXPECT_EQ(window->frame(), (Rect{50, 60, 400, 300}));
    const Rect content = window->contentRect();
    EXPECT_EQ(window->contentView()->bounds().size(), content.size());
    EXPECT_EQ(window->frameForContentRect(content), window->frame());
    // Points of the window count from the corner of its content, not of its frame.
    EXPECT_EQ(window->toScreen({1, 2}), (Point{content.x + 1, content.y + 2}));
    EXPECT_EQ(window->framePixels(), (Rect{100, 120, 800, 600}));
    window->setMinimumFrameSize({200, 150});
    // Smaller than the minimum, so the size is raised to it.
    window->setFrame({50, 60, 10, 10});
    EXPECT_EQ(window->frame().size(), (Size{200, 150}));
}

TEST_F(Windows, TakeTheScaleOfTheirScreen)
{
    const auto view = std::make_shared<Recorder>("view", delegate->log, Rect{10, 10, 50, 20});
    window->contentView()->addSubview(view);
    EXPECT_EQ(window->scale(), 2);
    delegate->log.clear();
    // Pixel 3000 is 120 pixels into the second screen. That screen begins at point 1440, hence the
    // 1560 below.
    window->setFramePixels({3000, 100, 400, 300});
    EXPECT_EQ(window->scale(), 1);
    EXPECT_EQ(view->scale(), 1);
    EXPECT_THAT(delegate->log, testing::Contains("scale 2 to 1"));
    EXPECT_EQ(window->frame(), (Rect{1560, 100, 400, 300}));
    EXPECT_EQ(view->frame(), (Rect{10, 10, 50, 20})) << "views stay as large as they were in points";
}

TEST_F(Windows, KeepTheirSizeInPointsWhenTheUserTakesThemToAnotherScreen)
{
    window->setFramePixels({100, 0, 2400, 1600}); // larger than the other screen
    const Size size = window->contentView()->bounds().size();
    struct Case {
        int x;
        double scale;
    };
    for (const Case& c :
        {Case{1500, 2}, Case{2000, 2}, // in its size on the other screen, most of it would be back here
            Case{2700, 1}, Case{1000, 2}}) {
        SCOPED_TRACE(c.x);
        desktop::dragTo(*window, c.x, 0);
        EXPECT_EQ(window->scale(), c.scale);
        EXPECT_EQ(window->contentRect().size(), size);
        EXPECT_EQ(window->contentView()->bounds().size(), size);
    }
}

TEST_F(Windows, HaveTheSameSmallestSizeOnEveryScreen)
{
    window->setMinimumFrameSize({200, 150});
    // The minimum is in points: 400 x 300 pixels on the first screen, 200 x 150 on the second. The
    // last rectangle is too small and is raised.
    for (const Rect& pixels : {Rect{100, 100, 400, 300}, Rect{3000, 100, 200, 150}, Rect{100, 100, 10, 10}}) {
        window->setFramePixels(pixels);
        EXPECT_EQ(window->frame().size(), (Size{200, 150}));
    }
}

TEST_F(Windows, FollowTheScaleOfTheDesktop)
{
    window->setFramePixels({100, 100, 800, 600});
    window->setMinimumFrameSize({200, 150});
    const auto button = std::make_shared<Button>(Rect{10, 10, 100, 30});
    button->setTitle("Burn this disc");
    window->contentView()->addSubview(button);
    const auto menu = std::make_shared<Menu>();
    MenuItem item;
    item.title = "Disc";
    menu->insertItem(0, item);
    // Declared after the menu it refers to, and so destroyed before it.
    const MenuBar bar(*menu, *window);
    const double bar_height = window->contentOffset().y;
    const Size preferred = button->preferredSize();
    const Size content = window->contentRect().size();
    // 96 dots per inch are scale 1 and 192 are scale 2. The window stays where it is and its
    // screen changes under it.
    desktop::setScale(0, 96);
    EXPECT_EQ(window->scale(), 1);
    EXPECT_EQ(window->contentRect().size(), content);
    // Fonts are fitted to whole pixels, so sizes in points may differ a little between the scales.
    EXPECT_NEAR(button->preferredSize().width, preferred.width, 2);
    EXPECT_NEAR(window->contentOffset().y, bar_height, 4);
    window->setFramePixels({100, 100, 10, 10});
    // The minimum of 200 points is 200 pixels now. Back at scale 2 the window has to grow to 400
    // by itself.
    EXPECT_EQ(window->framePixels().width, 200);
    desktop::setScale(0, 192);
    EXPECT_EQ(window->framePixels().width, 400);
}

TEST_F(Windows, GiveControlsTheFontsOfTheirScreen)
{
    // Makes a new button for each measurement, which has to take its font from the screen that the
    // window is on.
    const auto width = [this] {
        const auto button = std::make_shared<Button>(Rect{10, 10, 100, 30});
        button->setTitle("Burn this disc");
        window->contentView()->addSubview(button);
        return button->preferredSize().width;
    };
    const double on_first = width();
    window->setFramePixels({3000, 100, 400, 300});
    desktop::handleEvents(); // the desktop tells that the window is on another screen now
    EXPECT_NEAR(width(), on_first, 2);
}

TEST_F(Windows, TakeTheSizeThatIsImposedOnThem)
{
    // Without kResizable the user can't change the size, yet the desktop may still impose one.
    window->setStyle(kTitled);
    window->setFrame({50, 60, 400, 300});
    desktop::imposeSize(*window, 600, 444);
    // 600 x 444 pixels at scale 2.
    EXPECT_EQ(window->contentView()->bounds(), (Rect{0, 0, 300, 222}));
    EXPECT_TRUE(window->inLiveResize());
    // Nobody tells when an imposed resize is over, so the window has to end it by itself after a
    // while.
    EXPECT_TRUE(desktop::waitUntil([&] { return !window->inLiveResize(); }));
}

TEST_F(Windows, CloseWhenTheirDelegateAgrees)
{
    delegate->may_close = false;
    desktop::requestClose(*window);
    EXPECT_TRUE(window->isVisible());
    delegate->may_close = true;
    desktop::requestClose(*window);
    EXPECT_FALSE(window->isVisible());
    // Each expected entry needs one of its own in the log, so the delegate must have been asked
    // both times.
    EXPECT_THAT(delegate->log, testing::IsSupersetOf({"close?", "close?", "closes"}));

    const auto fixed = openWindow();
    fixed->setStyle(kTitled);
    desktop::requestClose(*fixed);
    EXPECT_TRUE(fixed->isVisible()) << "not closable";
    fixed->close();
}

TEST_F(Windows, PassTheKeyboardOn)
{
    delegate->log.clear();
    const auto other = openWindow();
    // Holds at once, before the desktop has confirmed anything.
    EXPECT_TRUE(other->isKey());
    EXPECT_TRUE(other->isMain());
    EXPECT_THAT(delegate->log, ElementsAre("not key"));
    desktop::handleEvents();
    const auto panel = std::make_shared<Panel>(Rect{400, 100, 50, 50}, unsigned(kTitled));
    panel->makeKeyAndOrderFront();
    EXPECT_TRUE(panel->isKey());
    EXPECT_TRUE(other->isMain()) << "a panel never is";
    panel->close();
    other->close();
    EXPECT_TRUE(window->isKey());
    // What the desktop reports late about the closed windows must not take the keyboard away
    // again.
    desktop::handleEvents();
    EXPECT_TRUE(window->isKey());
}

TEST_F(Windows, CommitATextBeforeTheFocusHasLeft)
{
    class Field : public TextField {
    public:
        using TextField::TextField;
        std::string committed;
        void didEndEditing() override { committed = text(); }
    };
    const auto field = std::make_shared<Field>(Rect{10, 10, 100, 21});
    window->contentView()->addSubview(field);
    window->makeFirstResponder(field.get());
    // While a field is edited its editor is the first responder, not the field itself.
    auto* const editor = dynamic_cast<FieldEditor*>(window->firstResponder());
    ASSERT_TRUE(editor);
    EXPECT_EQ(editor->field(), field.get());
    desktop::type(*window, "Title");
    EXPECT_EQ(field->committed, "");
    EXPECT_TRUE(window->makeFirstResponder(nullptr));
    EXPECT_EQ(field->committed, "Title");
    // With nobody else chosen, the window is its own first responder.
    EXPECT_EQ(window->firstResponder(), window.get());
}

TEST_F(Windows, KeepTheFirstResponderThatRefusesToGo)
{
    class Stubborn : public View {
    public:
        bool acceptsFirstResponder() const override { return true; }
        bool resignFirstResponder() override { return false; }
    };
    const auto view = std::make_shared<Stubborn>();
    window->contentView()->addSubview(view);
    EXPECT_TRUE(window->makeFirstResponder(view.get()));
    EXPECT_FALSE(window->makeFirstResponder(nullptr));
    EXPECT_EQ(window->firstResponder(), view.get());
    // A view may refuse to give up the focus, but not when it leaves the window. Otherwise the
    // window would keep pointing to a view that isn't in it.
    view->removeFromSuperview();
    EXPECT_EQ(window->firstResponder(), window.get()) << "gone is gone";
}

// As a list whose disc type goes: its window shows what is left each time that the keyboard has moved.
TEST_F(Windows, HideAViewThatIsHiddenAgainWhenItLosesTheFocus)
{
    class Listed : public View {
    public:
        int times_asked = 0;
        bool acceptsFirstResponder() const override { return true; }
        bool resignFirstResponder() override
        {
            // Hiding itself here can ask the view to resign again, and so on without end. The
            // limit makes such a loop fail the test instead of exhausting the stack.
            if (++times_asked < 100)
                setHidden(true);
            return true;
        }
    };
    const auto view = std::make_shared<Listed>();
    window->contentView()->addSubview(view);
    window->makeFirstResponder(view.get());
    view->setHidden(true);
    EXPECT_EQ(view->times_asked, 1);
    EXPECT_EQ(window->firstResponder(), window.get());
}

TEST_F(Windows, LeaveTheFocusWhereTheEndOfEditingPutsIt)
{
    class Jumping : public TextField {
    public:
        using TextField::TextField;
        View* next = nullptr;
        // Moves the focus on while the window is still busy moving it.
        void didEndEditing() override { window()->makeFirstResponder(next); }
    };
    const auto jumping = std::make_shared<Jumping>(Rect{10, 10, 100, 21});
    const auto second = std::make_shared<TextField>(Rect{10, 40, 100, 21});
    const auto third = std::make_shared<TextField>(Rect{10, 70, 100, 21});
    for (const std::shared_ptr<TextField>& field : {std::shared_ptr<TextField>(jumping), second, third})
        window->contentView()->addSubview(field);
    jumping->next = third.get();
    window->makeFirstResponder(jumping.get());
    // The call for second reports failure, since the focus went to third in the middle of it.
    // Carrying on would undo the choice made in didEndEditing.
    EXPECT_FALSE(window->makeFirstResponder(second.get()));
    EXPECT_TRUE(third->isEditing());
    EXPECT_FALSE(second->isEditing());
}

TEST_F(Windows, ScrollToTheControlThatTabReaches)
{
    const auto scroll = std::make_shared<ScrollView>(Rect{10, 10, 200, 80}, false, true);
    const auto document = std::make_shared<View>(Rect{0, 0, 150, 500});
    const auto first = std::make_shared<TextField>(Rect{0, 10, 100, 21});
    const auto far = std::make_shared<TextField>(Rect{0, 400, 100, 21});
    // Lies above the top of the document, where no scrolling can reach it.
    const auto parked = std::make_shared<TextField>(Rect{0, -300, 500, 30});
    document->addSubview(first);
    document->addSubview(far);
    document->addSubview(parked);
    scroll->setDocumentView(document);
    window->contentView()->addSubview(scroll);
    window->makeFirstResponder(first.get());
    window->selectNextKeyView();
    EXPECT_TRUE(far->isEditing());
    // Scrolls just as far as needed: the field reaches from 400 to 421, so its lower edge ends up
    // at the bottom.
    EXPECT_EQ(scroll->documentVisibleRect().bottom(), 421);
    window->selectNextKeyView();
    EXPECT_TRUE(first->isEditing()) << "a control that has no place yet is passed over";
    // On the way up it is the upper edge of the field that decides.
    EXPECT_EQ(scroll->documentVisibleRect().y, 10);
}

TEST_F(Windows, LetTabPassWhatHasLessThanNoRoom)
{
    const auto squeezed = std::make_shared<TextField>(), below = std::make_shared<TextField>(Rect{10, 40, 100, 21});
    // With a height of -20 the field can't be seen or used. Whether or not it takes the focus
    // below, Tab must lead to the other field.
    squeezed->setFrame({10, 30, 100, -20});
    window->contentView()->addSubview(squeezed);
    window->contentView()->addSubview(below);
    window->makeFirstResponder(squeezed.get());
    window->selectNextKeyView();
    EXPECT_TRUE(below->isEditing());
}

TEST_F(Windows, ZoomAndMiniaturize)
{
    // The desktop may still be placing the new window. The frame to return to is read after that.
    desktop::handleEvents();
    const Rect before = window->frame();
    window->zoom();
    desktop::handleEvents();
    EXPECT_TRUE(window->isZoomed());
    // The full width of the first screen.
    EXPECT_EQ(window->framePixels().width, 2880);
    window->zoom();
    desktop::handleEvents();
    EXPECT_FALSE(window->isZoomed());
    EXPECT_EQ(window->frame(), before);
    // Hiding the application miniaturizes its windows, and bringing one to the front restores it.
    Application::shared().hide();
    EXPECT_TRUE(window->isMiniaturized());
    window->makeKeyAndOrderFront();
    EXPECT_FALSE(window->isMiniaturized());
}

TEST_F(Windows, ScrollTheirDocuments)
{
    class Scroll : public ScrollView {
    public:
        using ScrollView::ScrollView;
        int scrolled = 0;
        void didScroll() override { ++scrolled; }
    };
    Recorder::Log log;
    const auto scroll = std::make_shared<Scroll>(Rect{10, 10, 100, 80}, true, true);
    const auto document = std::make_shared<Recorder>("document", log, Rect{0, 0, 90, 300});
    // Lets the wheel pass on to the scroll view around the document.
    document->handles = false;
    // Everything is known before the window appears.
    EXPECT_EQ(scroll->contentSize(), (Size{100, 80}));
    scroll->setDocumentView(document);
    EXPECT_TRUE(scroll->isVerticalScrollerShown());
    // The width of 90 fits into 100, unless the vertical scroller takes more than 10 of it. So one
    // scroller can make the other necessary.
    EXPECT_EQ(scroll->isHorizontalScrollerShown(), scroll->contentSize().width < 90);
    window->contentView()->addSubview(scroll);
    EXPECT_DOUBLE_EQ(scroll->contentSize().width, 100 - ScrollView::scrollerWidth());

    scroll->scrollTo({0, 50});
    EXPECT_EQ(scroll->scrolled, 1);
    EXPECT_EQ(scroll->documentVisibleRect().y, 50);
    // Point 60 of the document is 10 below the visible top, and the scroll view begins at 10 in
    // the window.
    EXPECT_EQ(document->toWindow(Point{0, 60}), (Point{10, 20}));
    desktop::click(*window, {20, 20});
    EXPECT_THAT(log, testing::Contains("document down 1"));
    desktop::turnWheel(*window, {20, 20}, -1);
    EXPECT_GT(scroll->documentVisibleRect().y, 50) << "what the document leaves scrolls";

    document->setFrameSize({50, 50});
    EXPECT_FALSE(scroll->isVerticalScrollerShown());
    EXPECT_EQ(scroll->contentSize(), (Size{100, 80}));
    // The document fits again, so the old position of 50 or more would show nothing of it and has
    // to go back to 0.
    EXPECT_EQ(scroll->documentVisibleRect().y, 0);
}

} // namespace
