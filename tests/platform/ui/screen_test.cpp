/*
 * Checks the two screens of the test setup and the conversion between points and pixels. The first
 * has two pixels to a point, so the second begins at pixel 2880 but at point 1440.
 */
#include "platform/ui/screen.h"

#include "platform/ui/application.h"

#include <gtest/gtest.h>

namespace {

using namespace platform;

class Screens : public testing::Test {
protected:
    Screens() { Application::shared(); }
};

TEST_F(Screens, TouchInPointsAsInPixels)
{
    const std::vector<Screen> all = screens();
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].scale, 2);
    EXPECT_EQ(all[0].pixelFrame, (Rect{0, 0, 2880, 1800}));
    EXPECT_EQ(all[0].frame, (Rect{0, 0, 1440, 900}));
    EXPECT_EQ(all[1].scale, 1);
    EXPECT_EQ(all[1].pixelFrame, (Rect{2880, 0, 1920, 1080}));
    EXPECT_EQ(all[1].frame, (Rect{1440, 0, 1920, 1080}));
}

TEST_F(Screens, ConvertBothWays)
{
    const Screen second = screens()[1];
    // 1450 is 10 points into this screen, which gives pixel 2880 + 10.
    EXPECT_EQ(second.toPixels({1450, 20, 30, 40}), (Rect{2890, 20, 30, 40}));
    EXPECT_EQ(second.toPoints({2890, 20, 30, 40}), (Rect{1450, 20, 30, 40}));
    const Screen first = screens()[0];
    EXPECT_EQ(first.toPixels({10, 20, 30, 40}), (Rect{20, 40, 60, 80}));
}

TEST_F(Screens, HoldWhatLiesOnThemForTheMostPart)
{
    const std::vector<Screen> all = screens();
    // 80 pixels lie on the first screen and 120 on the second.
    EXPECT_EQ(screenOfPixels({2800, 0, 200, 100}), all[1]);
    EXPECT_EQ(screenOfPixels({2780, 0, 200, 100}), all[0]); // a tie
    // What touches no screen belongs to the first.
    EXPECT_EQ(screenOfPixels({9000, 9000, 10, 10}), all[0]);
    EXPECT_EQ(screenOfPoints({1441, 0, 10, 10}), all[1]);
}

} // namespace
