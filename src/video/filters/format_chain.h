#pragma once

#include "video/settings/video_output_settings.h"
#include "video/sources/video_source.h"

// Gives frames of exactly this size and pixel format. They keep their shape on the screen, with bars around them.
LVideoSource BuildVideoFormatChain(const LVideoSource& source, const LImageFormat& target, bool flatten_alpha);

// The person's own changes of size and frame rate.
LVideoSource ApplyVideoEditSettings(const LVideoSource& source, const VideoOutputSettings::Edit& edit);
