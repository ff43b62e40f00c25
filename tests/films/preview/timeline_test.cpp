/*
 * Drives a TimelineControl with clicks, drags, keys, wheel and pinches and checks its position,
 * its chapters and the range it shows. The control is 401 pixels wide for 400,000 ms, so pixel 100
 * is 100,000 ms while the whole length is shown. The fixture is the listener and notes reported
 * positions and chapter moves in their order. Positions set by the tests themselves aren't
 * reported, so the list holds what the user did.
 */
#include "films/preview/timeline_control.h"

#include "support/desktop.h"
#include "windows/paint_control_view.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr int32_t kTimeline = 7;
// The height of a press decides what it takes hold of: a chapter in the band, the position on the
// ruler and at the handle.
constexpr double kHandle = 5, kRuler = 20, kBand = 35; // heights in the control

class TimelineTest : public Test, protected TimelineListener {
protected:
    TimelineTest()
    {
        window.Open(600, 100);
        window.CreatePaintControlAt(kTimeline, 0, 0, 401, 40, {});
        timeline.Attach(&window, kTimeline);
        timeline.SetListener(this);
        timeline.SetDuration(400'000); // a second is a pixel
        timeline.EnableChapters();
        desktop::handleEvents();
    }

    platform::Window& Native() { return *window.GetNativeWindow(); }
    TimelineMarkerPtr Add(int64_t time)
    {
        // Goes straight into the list, in whatever order a test adds them. The caller shares the
        // marker and so sees its time change.
        timeline.markers.push_back(std::make_shared<TimelineMarker>(TimelineMarker{"Mark", time, {}}));
        return timeline.markers.back();
    }

    void OnTimelinePosition() override { positions.push_back(timeline.GetPosition()); }
    void OnMarkerMoved(const TimelineMarkerPtr& marker, int64_t) override { moved.push_back(marker->time); }

    TestWindow window;
    TimelineControl timeline;
    std::vector<int64_t> positions, moved;
};

TEST_F(TimelineTest, ClicksAndDragsMoveThePosition)
{
    desktop::click(Native(), {100, kRuler});
    EXPECT_EQ(timeline.GetPosition(), 100'000);
    desktop::click(Native(), {102, kRuler});
    EXPECT_EQ(timeline.GetPosition(), 100'000) << "two pixels beside the line are on it";
    desktop::click(Native(), {103, kRuler});
    EXPECT_EQ(timeline.GetPosition(), 103'000);

    desktop::press(Native(), {103, kRuler});
    desktop::moveTo(Native(), {200, kRuler});
    // Far outside the control, the drag still goes on and stops at the last time, 400,000.
    desktop::moveTo(Native(), {590, 90});
    desktop::release(Native(), {590, 90});
    EXPECT_THAT(positions, ElementsAre(100'000, 103'000, 200'000, 400'000));
    desktop::moveTo(Native(), {50, kRuler});
    EXPECT_EQ(positions.size(), 4u) << "the button is up";
}

TEST_F(TimelineTest, ChaptersAreGrabbedInTheirBand)
{
    const TimelineMarkerPtr first = Add(100'000), second = Add(103'000);
    // The nearer chapter wins: pixel 101 is 1 away from the first and 2 from the second, 102 the
    // other way round.
    EXPECT_EQ(timeline.MarkerAtPixel(101), first);
    EXPECT_EQ(timeline.MarkerAtPixel(102), second);
    EXPECT_EQ(timeline.MarkerAtPixel(130), nullptr);

    // Two pixels beside the second chapter, which then goes to the time under the mouse, 250,000,
    // without keeping that distance.
    desktop::press(Native(), {105, kBand});
    desktop::moveTo(Native(), {250, kBand});
    desktop::release(Native(), {250, kBand});
    EXPECT_EQ(second->time, 250'000);
    EXPECT_THAT(moved, ElementsAre(250'000));
    EXPECT_THAT(positions, IsEmpty());
}

TEST_F(TimelineTest, AChapterGoesBackWhenItsDragIsGivenUp)
{
    const TimelineMarkerPtr marker = Add(100'000);
    desktop::press(Native(), {100, kBand});
    desktop::moveTo(Native(), {250, kBand});
    // Escape puts the chapter back and reports this as a move too. Moving on to 300 does nothing,
    // though the button is still down.
    desktop::pressKey(Native(), platform::kKeyEscape);
    desktop::moveTo(Native(), {300, kBand});
    desktop::release(Native(), {300, kBand});
    EXPECT_EQ(marker->time, 100'000);
    EXPECT_THAT(moved, ElementsAre(250'000, 100'000));
    EXPECT_TRUE(Native().isVisible());
}

TEST_F(TimelineTest, AChapterAtThePositionCanBeGrabbed)
{
    const TimelineMarkerPtr marker = Add(100'000);
    const auto drag = [&](double from, double to, double y) {
        desktop::press(Native(), {from, y});
        desktop::moveTo(Native(), {to, y});
        desktop::release(Native(), {to, y});
    };
    timeline.SetPosition(100'000);
    desktop::handleEvents();
    drag(100, 150, kBand);
    EXPECT_EQ(marker->time, 150'000);
    EXPECT_EQ(timeline.GetPosition(), 100'000);

    timeline.SetPosition(150'000);
    desktop::handleEvents();
    // Four pixels off the line still take hold of the handle, while on the ruler a click three
    // pixels off moves the position.
    drag(154, 200, kHandle); // it stands above the chapter
    EXPECT_EQ(marker->time, 150'000);
    EXPECT_EQ(timeline.GetPosition(), 200'000);
    EXPECT_THAT(positions, ElementsAre(200'000)) << "taking hold of the handle moves nothing";
}

TEST_F(TimelineTest, ADragEndsWhenTheMouseIsTakenAway)
{
    desktop::press(Native(), {100, kRuler});
    TestWindow other;
    other.Open(50, 50);
    desktop::handleEvents();
    // The button hasn't been released, so it is the other window that must have ended the drag.
    desktop::moveTo(Native(), {300, kRuler});
    EXPECT_EQ(timeline.GetPosition(), 100'000);
}

TEST_F(TimelineTest, WheelAndFingersChangeWhatIsShown)
{
    // The time under the fingers keeps its place: 200,000 stays at pixel 200 while the length
    // shown halves to 200,000.
    desktop::pinch(Native(), {200, kRuler}, 1); // twice as large
    EXPECT_EQ(timeline.GetShownRange(), (TimelineControl::Range{100'000, 300'000}));
    desktop::turnWheel(Native(), {200, kRuler}, -1);
    EXPECT_GT(timeline.GetShownRange().start, 100'000);
    for (int i = 0; i < 40; i++)
        desktop::turnWheel(Native(), {200, kRuler}, -1);
    EXPECT_EQ(timeline.GetShownRange(), (TimelineControl::Range{200'000, 400'000}));
    // The range keeps its length and moves no further than needed: 50,000 becomes its start, and
    // later 251,000 its end.
    timeline.SetPosition(50'000);
    EXPECT_EQ(timeline.GetShownRange(), (TimelineControl::Range{50'000, 250'000})) << "the position is always seen";
    timeline.SetPosition(251'000);
    EXPECT_EQ(timeline.GetShownRange(), (TimelineControl::Range{51'000, 251'000}));
    desktop::pinch(Native(), {200, kRuler}, -0.9);
    EXPECT_EQ(timeline.GetShownRange(), (TimelineControl::Range{0, 400'000}));
}

TEST_F(TimelineTest, WorksWithKeysAndScreenReaders)
{
    Add(300'000);
    Add(20'000);
    window.SetFocus(kTimeline);
    desktop::pressKey(Native(), platform::kKeyRight);
    desktop::pressKey(Native(), platform::kKeyRight);
    desktop::pressKey(Native(), platform::kKeyLeft);
    EXPECT_THAT(positions, ElementsAre(400, 800, 400));
    // The position comes first, then the chapters by time, though the later one was added first.
    EXPECT_THAT(desktop::spokenItems(*timeline.View()),
        ElementsAre("Position: 0:00:00.400, focused", "Chapter: 0:00:20.000", "Chapter: 0:05:00.000"));
}

TEST(Timeline, ChoosesItsTicks)
{
    const auto spacing = [](int64_t length) {
        const TickSpacing found = FindTickSpacing(length);
        return std::pair(found.labelled, found.minor);
    };
    EXPECT_EQ(spacing(90'000), std::pair(10'000l, 1'000l));
    EXPECT_EQ(spacing(15'000), std::pair(1'000l, 100l));
    // At 1,000 a label, 19,999 has room for 19 steps; 20,000 would make 20 and takes the wider
    // spacing. The longest case is labelled by days, about 11 of them, with half days between.
    EXPECT_EQ(spacing(19'999), std::pair(1'000l, 100l));
    EXPECT_EQ(spacing(20'000), std::pair(10'000l, 1'000l));
    EXPECT_EQ(spacing(1'000'000'000), std::pair(86'400'000l, 43'200'000l));
}

} // namespace
