#include <cstdlib>

// The tests of this folder run on two screens, of scale 2 and 1, without an X server.
[[maybe_unused]] static const int chosen =
    setenv("QT_QPA_PLATFORM", "offscreen:configfile=" TEST_DATA "/screens.json", 0);
