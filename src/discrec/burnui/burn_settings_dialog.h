#pragma once

#include "discrec/driver/disk_burn_settings.h"

namespace platform {
class View;
}

struct LBurnSettingsQuestion {
    int disk_type = 0;
    const char* verb = "Burn";    // begins the title, before the name of the disc type
    bool source_is_image = false; // an image is burned as it is: nothing can make it bootable
    bool is_disc_copy = false;    // only to a disc
};

// Where and how to burn. True on OK: the settings are stored then.
bool RunBurnSettingsDialog(platform::View* parent, LDiskBurnSettings& settings, const LBurnSettingsQuestion& question);
