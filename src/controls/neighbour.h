#pragma once

#include "foundation/rectangle.h"

#include <span>

// Where an arrow key leads to from one of several items: the index of the nearest one in that direction, in the same
// row for a step to the side, else in another one. -1 when there is none. Empty rectangles are passed over.
int LFindNeighbour(std::span<const LRectangle> items, int from, int dx, int dy);
