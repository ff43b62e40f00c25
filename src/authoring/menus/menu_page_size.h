#pragma once

#include "authoring/movie_manager.h"
#include "video/settings/video_output_settings.h"

// The size for which the pages of a disc's menus are laid out. Their pixels are square.
LImageSize GetMenuPageSize(const LMovieManager& movie);
LImageSize GetDvdMenuPageSize(const VideoOutputSettings::Vob& settings);
