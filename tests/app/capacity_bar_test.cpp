#include "app/capacity_bar.h"
#include "windows/painting/painted.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::ElementsAre;

// Where a new colour begins: the used part, what is too much, the free part, and the mark of a dark and a light pixel.
std::vector<int32_t> Borders(int32_t width, double fraction)
{
    Painted painted(width, 10);
    LCapacityBar bar;
    bar.SetFraction(fraction);
    static_cast<LPaintControl&>(bar).Paint(painted.Context());
    std::vector<int32_t> borders;
    for (int32_t x = 1; x < width; x++)
        if (painted.At(x, 5) != painted.At(x - 1, 5))
            borders.push_back(x);
    return borders;
}

TEST(CapacityBar, ShowsAsMuchAsATenthTooMuch)
{
    EXPECT_THAT(Borders(200, 0), ElementsAre(181, 182, 183));
    EXPECT_THAT(Borders(200, 0.5), ElementsAre(90, 181, 182, 183));
    EXPECT_THAT(Borders(200, 1), ElementsAre(181, 182, 183));
    EXPECT_THAT(Borders(200, 1.05), ElementsAre(181, 182, 183, 192));
    EXPECT_THAT(Borders(200, 2), ElementsAre(181, 182, 183)) << "nothing is free";
}

} // namespace
