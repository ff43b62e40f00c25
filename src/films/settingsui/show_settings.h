#pragma once

#include "platform/ui/view.h"
#include "video/settings/video_output_settings.h"

// Lets the person change how films of the record's format are encoded. True after OK; the record is changed and stored
// then, and otherwise stays as it is.
bool ShowVideoOutputSettingsDialog(platform::View* parent, VideoOutputSettings& settings);
