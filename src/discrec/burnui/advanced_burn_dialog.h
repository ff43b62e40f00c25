#pragma once

#include "discrec/burnui/burn_settings_dialog.h"

// The settings that most discs never need. True on OK; they are not stored yet.
bool RunAdvancedBurnDialog(platform::View* parent, LDiskBurnSettings& settings, const LBurnSettingsQuestion& question);
