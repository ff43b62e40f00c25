#include "services/launch_at_login.h"

#include "foundation/files/file.h"
#include "foundation/files/standard_folders.h"
#include "foundation/texts/format.h"
#include "platform/base/desktop_entries.h"
#include "platform/base/files.h"
#include "platform/base/folders.h"

#include <unistd.h>

// Not "orvelle.desktop": that is what the desktop writes when the person has chosen Orvelle to start at each login.
static std::string EntryPath()
{
    return platform::configFolder() + "/autostart/orvelle-once.desktop";
}

// By the person, in the settings of the desktop.
static bool IsSwitchedOff()
{
    LBufferedFile file;
    std::string line;
    bool is_off = false;
    file.Open(EntryPath());
    while (file.ReadLine(line))
        is_off |= line == "Hidden=true" || line == "X-GNOME-Autostart-enabled=false";
    return is_off;
}

bool EnableLaunchAtLogin()
{
    const std::string command = platform::entryCommandFor(LGetProgramPath());
    return !command.empty() && !IsSwitchedOff() &&
           platform::createFolders(platform::configFolder() + "/autostart", 0700) &&
           LReplaceFile(EntryPath(), LFormat("[Desktop Entry]\nType=Application\nName=Orvelle\nExec=%s\n", command));
}

bool IsLaunchAtLoginEnabled()
{
    return !IsSwitchedOff() && platform::applicationCommand(EntryPath(), {}) == platform::Arguments{LGetProgramPath()};
}

bool DisableLaunchAtLogin()
{
    return !IsSwitchedOff() && unlink(EntryPath().c_str()) == 0;
}
