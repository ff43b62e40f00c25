/*
 * Compares each pair from a sorted list of names in both directions, so the order must be
 * consistent throughout.
 */
#include "foundation/texts/natural_order.h"

#include <gtest/gtest.h>
#include <iterator>

TEST(NaturalOrder, CountsNumbers)
{
    // Each comes before the next.
    const char* const names[] = {"", "Disc 1", "disc 2", "Disc 02b", "disc 10", "track2", "track10", "track99999999999",
        "track100000000000", "x7", "x007"};
    for (size_t a = 0; a < std::size(names); a++) {
        for (size_t b = 0; b < std::size(names); b++) {
            const int order = CompareNamesNatural(names[a], names[b]);
            // Just the sign of the result counts, so both sides are reduced to -1, 0 or 1.
            EXPECT_EQ((order > 0) - (order < 0), (a > b) - (a < b)) << names[a] << ", " << names[b];
        }
    }
    EXPECT_EQ(CompareNamesNatural("Disc", "disc"), 0);
}
