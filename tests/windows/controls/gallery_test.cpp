#include "gallery.h"
#include "support/desktop.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace {

TEST(Gallery, Shows)
{
    Gallery window;
    const double scale = platform::mainScreen().scale;
    window.Open(int(700 * scale), int(560 * scale));
    desktop::handleEvents();
    if (const char* const folder = std::getenv("PICTURES"))
        desktop::savePicture(*window.GetNSWindow(), std::string(folder) + "/gallery.png");
}

} // namespace
