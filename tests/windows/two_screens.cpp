#include <cstdlib>

// Screens of scale 2 and 1, without an X server.
[[maybe_unused]] static const int chosen =
    setenv("QT_QPA_PLATFORM", "offscreen:configfile=" TEST_DATA "/../platform/ui/screens.json", 0);
