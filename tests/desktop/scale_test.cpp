/*
 * Checks that the desktop's 144 dpi, 1.5 times the usual 96, and the person's factor of 2 make a
 * scale of 3.
 */
#include "platform/ui/application.h"
#include "platform/ui/screen.h"
#include "support/command.h"

#include <cstdlib>
#include <gtest/gtest.h>

TEST(Scale, OfThePersonMultipliesThatOfTheDesktop)
{
    OutputOf("xprop -root -f RESOURCE_MANAGER 8s -set RESOURCE_MANAGER 'Xft.antialias: 1\nXft.dpi:\t144\n'");
    setenv("QT_SCALE_FACTOR", "2", 1);
    platform::Application::shared();
    EXPECT_EQ(platform::screens()[0].scale, 3);
}
