#pragma once

#include <cstddef>
#include <span>
#include <string>

// How many pixels of a picture, 100 x 100 in BGRA, are clearly other ones than cairo draws for this scene of
// cairo_scenes.py. Edges, which are smoothed a little differently, count hardly.
int PixelsUnlikeCairo(const std::string& scene, std::span<const std::byte> picture);
