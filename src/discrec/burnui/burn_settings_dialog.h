#pragma once

#include "discrec/drives/disk_burn_settings.h"
#include "discrec/drives/media_types.h"

namespace platform {
class View;
}

struct LBurnSettingsQuestion {
    DiskType disk_type = kAudioCd;
    const char* verb = "Burn";                   // begins the title, before the name of the disc type
    MediaType disc_in_drive = MediaType::NoDisc; // of an image: it may go to any, and their speeds differ
};

// Where and how to burn. True on OK: the settings are stored then.
bool RunBurnSettingsDialog(platform::View* parent, LDiskBurnSettings& settings, const LBurnSettingsQuestion& question);
