/*
 * Finds where an arrow key leads in one pass over the rectangles, keeping the candidate with the
 * least distance.
 */
#include "controls/neighbour.h"

#include <cstdlib>

int LFindNeighbour(std::span<const LRectangle> items, int from, int dx, int dy)
{
    const LRectangle& start = items[size_t(from)];
    int nearest = -1;
    int64_t least_distance = 0;
    for (size_t i = 0; i < items.size(); ++i) {
        const LRectangle& item = items[i];
        // Doubled centres are compared and then halved; 64 bits keep the sums from overflowing.
        const int64_t right = (int64_t(item.left) + item.right - start.left - start.right) / 2;
        const int64_t down = (int64_t(item.top) + item.bottom - start.top - start.bottom) / 2;
        const bool is_in_row = item.top < start.bottom && start.top < item.bottom;
        // The start itself drops out here, as its distance in the direction is 0.
        if (item == LRectangle() || is_in_row != (dy == 0) || right * dx + down * dy <= 0)
            continue;
        // Another row is left only for the next one, however far to the side its items are.
        const int64_t distance = dy == 0 ? std::abs(right) : std::abs(down) * 100000 + std::abs(right);
        // On a tie the lower index stays.
        if (nearest < 0 || distance < least_distance) {
            nearest = int(i);
            least_distance = distance;
        }
    }
    return nearest;
}
