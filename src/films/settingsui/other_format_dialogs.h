#pragma once

#include "films/settingsui/encoder_settings_dialog.h"

#include <memory>

// The dialogs of the formats that have settings of their own: AVI, WMV, MPEG, 3GP, DPG, DV, DivX, Xvid and AMV. Null
// for others.
std::unique_ptr<EncoderSettingsDialog> MakeOtherFormatDialog(const VideoOutputSettings& settings);
