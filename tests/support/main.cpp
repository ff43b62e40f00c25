#include "support/temporary_folder.h"

#include <cstdlib>
#include <gtest/gtest.h>

// What the font library keeps until the end of a program isn't ours to free, nor what the encoder of HEIC pictures
// forgets.
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libx265";
}

// Qt's own threads are built without the sanitizer, which can't see how they agree with each other.
extern "C" const char* __tsan_default_options()
{
    return "ignore_noninstrumented_modules=1";
}

// Every test program has settings, caches and sockets of its own and never touches the user's or the system's.
int main(int argument_count, char** arguments)
{
    TemporaryFolder home;
    setenv("ORVELLE_HOME", home.Path().c_str(), 1);
    setenv("XDG_RUNTIME_DIR", home.Path().c_str(), 1);
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    setenv("SOX_OPTS", "-R", 1); // the same noise each time
    // A test with a bus of its own would put that in the place of the user's.
    unsetenv("DBUS_SESSION_BUS_ADDRESS");
    setenv("DBUS_SYSTEM_BUS_ADDRESS", ("unix:path=" + home / "system_bus").c_str(), 1); // see PrivateBus
    testing::InitGoogleTest(&argument_count, arguments);
    return RUN_ALL_TESTS();
}
