/*
 * Sends pointer input to a window with three nested recorders and compares the lines they leave in
 * one shared log. As the log keeps the order of the calls, an entry's name and place show which
 * view got an event and how far up the event went from there. The tests clear the log once their
 * preparations are done, so that it holds what the steps under test cause.
 */
#include "platform/ui/text_field.h"
#include "recorder.h"
#include "support/desktop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using namespace platform;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;

class Mouse : public testing::Test {
protected:
    Mouse()
    {
        Application::shared();
        content = std::make_shared<Recorder>("content", log);
        // In the window outer covers 50 to 150 both ways and inner 60 to 90. So (70, 70) hits
        // inner, (120, 120) outer alone and (10, 10) just the content.
        outer = std::make_shared<Recorder>("outer", log, Rect{50, 50, 100, 100});
        inner = std::make_shared<Recorder>("inner", log, Rect{10, 10, 30, 30});
        outer->addSubview(inner);
        content->addSubview(outer);
        window = openWindow(content);
        // The pointer starts over the content, outside outer. Without this the first move of a
        // test would also log that the content is entered.
        desktop::moveTo(*window, {290, 190});
        log.clear();
    }

    ~Mouse() { window->close(); }

    // The recorders hold a reference to the log. It is declared before them and so destroyed after
    // them.
    Recorder::Log log;
    std::shared_ptr<Recorder> content, outer, inner;
    std::shared_ptr<Window> window;
};

TEST_F(Mouse, ReachesTheDeepestViewAndGoesUpUntilOneHandlesIt)
{
    inner->handles = false;
    desktop::click(*window, {70, 70});
    // The release starts at inner again and goes up from there, although it was outer that took
    // the press.
    EXPECT_THAT(log, ElementsAre("outer enter", "inner enter", "inner down 1", "outer down 1", "inner up", "outer up"));
}

TEST_F(Mouse, StaysWithThePressedViewAndStillTellsWhereThePointerIs)
{
    desktop::press(*window, {70, 70});
    log.clear();
    desktop::moveTo(*window, {120, 120});
    desktop::moveTo(*window, {10, 10});
    desktop::release(*window, {10, 10});
    // Leaving a view is still told, but the drags and the release go to inner wherever the pointer
    // is.
    EXPECT_THAT(log, ElementsAre("inner exit", "inner drag", "outer exit", "inner drag", "inner up"));
}

TEST_F(Mouse, CountsClicks)
{
    desktop::doubleClick(*window, {70, 70});
    desktop::click(*window, {70, 70});
    // The clicks at one place count on to 3. This one is elsewhere and begins at 1 again.
    desktop::click(*window, {120, 120});
    log.erase(std::remove_if(log.begin(), log.end(),
                  [](const std::string& entry) { return entry.find("down") == std::string::npos; }),
        log.end());
    EXPECT_THAT(log, ElementsAre("inner down 1", "inner down 2", "inner down 3", "outer down 1"));
}

TEST_F(Mouse, PressesNothingInTheNextWindowWithASecondClick)
{
    desktop::click(*window, {70, 70});
    window->orderOut();
    Recorder::Log next_log;
    const std::shared_ptr<Window> next = openWindow(std::make_shared<Recorder>("next", next_log));
    // The new window lies where the old one was, so the second click of a double click lands in
    // it. It must not count as a first press there.
    desktop::clickAgain(*next, {70, 70});
    EXPECT_THAT(next_log, Not(Contains("next down 1")));
    desktop::click(*next, {120, 120});
    EXPECT_THAT(next_log, Contains("next down 1")) << "is meant for it";
    next->close();
}

TEST_F(Mouse, KnowsItsButtonsAndItsWheel)
{
    desktop::moveTo(*window, {70, 70});
    log.clear();
    desktop::click(*window, {70, 70}, desktop::Button::Right);
    desktop::turnWheel(*window, {70, 70}, 1);
    EXPECT_THAT(log, ElementsAre("inner right down", "inner right up", "inner wheel"));
}

TEST_F(Mouse, IsSeenByMonitorsFirst)
{
    Point seen;
    bool swallow = true;
    // A monitor that returns true keeps the event from the views. Other events than the press are
    // let through.
    Token monitor = Application::shared().addEventMonitor([&](const Event& event) {
        if (event.type != EventType::LeftMouseDown)
            return false;
        seen = event.location;
        EXPECT_EQ(Application::shared().currentEvent(), &event);
        return swallow;
    });
    desktop::press(*window, {70, 71});
    EXPECT_EQ(seen, (Point{70, 71}));
    EXPECT_THAT(log, testing::Not(testing::Contains("inner down 1")));
    desktop::release(*window, {70, 71});
    monitor = nullptr;
    desktop::click(*window, {75, 75});
    // The count is left open, because this click comes close after the swallowed press.
    EXPECT_THAT(log, testing::Contains(testing::StartsWith("inner down")));
    EXPECT_EQ(Application::shared().currentEvent(), nullptr);
}

TEST_F(Mouse, EndsTextEditingElsewhereFirst)
{
    class Field : public TextField {
    public:
        Field(Recorder::Log& log) : TextField(Rect{0, 0, 50, 21}), m_log(log) {}
        void didEndEditing() override { m_log.push_back("committed " + text()); }

    private:
        Recorder::Log& m_log;
    };
    const auto field = std::make_shared<Field>(log);
    content->addSubview(field);
    desktop::click(*field);
    desktop::type(*window, "ab");
    log.clear();
    desktop::press(*window, {70, 70});
    ASSERT_GE(log.size(), 2u);
    EXPECT_THAT(log, testing::IsSupersetOf({"committed ab", "inner down 1"}));
    // The text has to be committed before the view hears of the press, as the view may act on the
    // new value.
    EXPECT_LT(std::find(log.begin(), log.end(), "committed ab"), std::find(log.begin(), log.end(), "inner down 1"));
    desktop::release(*window, {70, 70});
}

TEST_F(Mouse, ForgetsAViewThatIsRemovedWhileItIsPressed)
{
    desktop::press(*window, {70, 70});
    inner->removeFromSuperview();
    const std::weak_ptr<Recorder> weak = inner;
    // Drops the last pointer of the test itself. If the window still held the pressed view after
    // the event, the weak pointer wouldn't expire.
    inner = nullptr;
    desktop::handleEvents();
    EXPECT_TRUE(weak.expired());
    log.clear();
    desktop::release(*window, {70, 70});
    EXPECT_THAT(log, testing::Not(testing::Contains("inner up")));
}

} // namespace
