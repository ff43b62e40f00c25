/*
 * Runs a dialog modally beside a main window and checks who takes input, when the run ends and
 * with what answer. runModal blocks until the run is over, so its tests queue their steps with
 * post beforehand and these are carried out inside the run. The other tests open a session with
 * beginModal, act directly and finish with endModal. The recorders share one log, whose entries
 * begin with the name of the view that was reached.
 */
#include "platform/ui/keyboard.h"
#include "recorder.h"
#include "support/desktop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using namespace platform;
using testing::Contains;
using testing::ElementsAre;

// Differs from the 1 that ends the message box further down, so an answer that went to the wrong
// run would show.
constexpr int kDone = 7;

class Modal : public testing::Test {
protected:
    Modal()
    {
        Application::shared();
        view = std::make_shared<Recorder>("main", log);
        other_view = std::make_shared<Recorder>("dialog", log);
        main = openWindow(view);
        dialog = openWindow(other_view, {150, 150, 200, 100});
        // Drops whatever opening the windows has logged, as some tests expect an empty log.
        log.clear();
    }

    ~Modal()
    {
        dialog->close();
        main->close();
    }

    static Application& app() { return Application::shared(); }

    Recorder::Log log;
    std::shared_ptr<Recorder> view, other_view;
    std::shared_ptr<Window> main, dialog;
};

TEST_F(Modal, OnlyItsWindowTakesInput)
{
    post([&] {
        EXPECT_EQ(app().modalWindow(), dialog.get());
        desktop::click(*main, {20, 20});
        desktop::pressKey(*main, kKeyReturn);
        desktop::requestClose(*main);
        EXPECT_TRUE(log.empty()) << testing::PrintToString(log);
        EXPECT_TRUE(main->isVisible());
        desktop::click(*dialog, {20, 20});
        EXPECT_THAT(log, Contains("dialog down 1"));
        // Comes last, because runModal below returns only when the run is stopped.
        app().stopModal(*dialog, kDone);
    });
    EXPECT_EQ(app().runModal(*dialog), kDone);
    EXPECT_EQ(app().modalWindow(), nullptr);
    // The same click as before now arrives, so it was the run that kept it from main.
    desktop::click(*main, {20, 20});
    EXPECT_THAT(log, Contains("main down 1"));
}

// What was clicked while the program was held up comes all at once.
TEST_F(Modal, OtherWindowsTakeNoInputBeforeTheAnswerIsKnown)
{
    post([&] {
        // The run is not over with this call: it ends when runModal returns, after this post.
        // Until then main must neither take the click nor close.
        app().stopModal(*dialog, kDone);
        desktop::click(*main, {20, 20});
        desktop::requestClose(*main);
        EXPECT_TRUE(log.empty()) << testing::PrintToString(log);
        EXPECT_TRUE(main->isVisible());
    });
    EXPECT_EQ(app().runModal(*dialog), kDone);
}

TEST_F(Modal, ChildrenAndPanelsThatWorkWhenModalTakeInputToo)
{
    class Palette : public Panel {
    public:
        using Panel::Panel;
        // The palette is not attached to the dialog, so this answer is what lets it take input.
        // The child window needs none, as it belongs to the dialog.
        bool worksWhenModal() const override { return true; }
    };
    const auto child_view = std::make_shared<Recorder>("child", log);
    const auto child = openWindow(child_view, {400, 100, 50, 50});
    dialog->addChildWindow(child);
    const auto palette = std::make_shared<Palette>(Rect{500, 100, 50, 50}, unsigned(kTitled));
    palette->setContentView(std::make_shared<Recorder>("palette", log));
    palette->orderFront();
    const std::shared_ptr<ModalSession> session = app().beginModal(*dialog);
    desktop::click(*child, {20, 20});
    desktop::click(*palette, {20, 20});
    EXPECT_THAT(log, Contains("child down 1"));
    EXPECT_THAT(log, Contains("palette down 1"));
    app().endModal(session);
    child->close();
    palette->close();
}

TEST_F(Modal, TimersAndPostsGoOnInOrder)
{
    std::vector<int> order;
    // Declared out here so that the token is still held after the post that starts the timer has
    // returned.
    Token soon;
    const auto stop = [&] {
        order.push_back(3);
        app().stopModal(*dialog, kDone);
    };
    post([&] {
        order.push_back(1);
        // Queued from inside the run, so it also shows that the run picks up new posts. The timer
        // that it starts is what stops the run, which puts 3 last.
        post([&] {
            order.push_back(2);
            soon = timer(5, stop);
        });
    });
    app().runModal(*dialog);
    EXPECT_THAT(order, ElementsAre(1, 2, 3));
}

// The window that is closed under an open message box ends its own run and not the box.
TEST_F(Modal, StopBelongsToItsWindow)
{
    const auto box = openWindow();
    std::vector<std::string> ended;
    post([&] {
        // Queued before the box runs and so carried out inside the box's run, which is nested in
        // that of the dialog.
        post([&] {
            // Stops the outer run while the inner one goes on: the box stays the modal window, and
            // the dialog's answer is kept until the box has ended.
            app().stopModal(*dialog, kDone);
            EXPECT_EQ(app().modalWindow(), box.get());
            // Only this ends the box. Its runModal returns 1 first, then that of the dialog
            // returns kDone, hence "box" before "dialog".
            post([&] { app().stopModal(*box, 1); });
        });
        EXPECT_EQ(app().runModal(*box), 1);
        ended.push_back("box");
    });
    EXPECT_EQ(app().runModal(*dialog), kDone);
    ended.push_back("dialog");
    EXPECT_THAT(ended, ElementsAre("box", "dialog"));
    box->close();
}

TEST_F(Modal, EndsWhenItsWindowGoesAway)
{
    // No answer was given, so the run yields nullopt. The destructor closes the dialog once more,
    // which close has to bear.
    post([&] { dialog->close(); });
    EXPECT_EQ(app().runModal(*dialog), std::nullopt);
}

TEST_F(Modal, SessionRunsStepByStep)
{
    const std::shared_ptr<ModalSession> session = app().beginModal(*dialog);
    // Here nullopt means that the session is still running.
    EXPECT_EQ(app().runModalSession(*session), std::nullopt);
    bool cancelled = false;
    post([&] { cancelled = true; });
    // A single pass need not reach the post. The limit of 100 makes a lost post fail the test and
    // not hang it.
    for (int pass = 0; pass < 100 && !cancelled; ++pass)
        EXPECT_EQ(app().runModalSession(*session), std::nullopt);
    EXPECT_TRUE(cancelled);
    app().stopModal(*dialog, kDone);
    // The answer comes out of the next pass after the stop, but the session lasts until endModal.
    EXPECT_EQ(app().runModalSession(*session), kDone);
    app().endModal(session);
    EXPECT_EQ(app().modalWindow(), nullptr);
}

// Painting goes on in the windows that take no input.
TEST_F(Modal, OtherWindowsArePainted)
{
    class Counter : public View {
    public:
        int drawn = 0;
        void draw(Canvas&, const Rect&) override { ++drawn; }
    };
    const auto counter = std::make_shared<Counter>();
    main->setContentView(counter);
    // Gets the first painting done, so that it is counted in before and not taken for the one
    // asked for below.
    desktop::handleEvents();
    const int before = counter->drawn;
    const std::shared_ptr<ModalSession> session = app().beginModal(*dialog);
    counter->setNeedsDisplay();
    // setNeedsDisplay only asks for painting, which follows while events are handled, so the count
    // is waited for.
    EXPECT_TRUE(desktop::waitUntil([&] { return counter->drawn > before; }));
    app().endModal(session);
}

} // namespace
