#include "authoring/menus/menu_page_size.h"

LImageSize GetMenuPageSize(const LMovieManager& movie)
{
    if (movie.is_blu_ray)
        return {1920, 1080};
    VideoOutputSettings settings;
    settings.LoadSection(VideoFormat::Vob, movie.settings_section);
    return GetDvdMenuPageSize(settings.vob);
}

LImageSize GetDvdMenuPageSize(const VideoOutputSettings::Vob& settings)
{
    if (settings.pal)
        return {settings.widescreen ? 1024 : 768, 576};
    return {settings.widescreen ? 853 : 640, 480};
}
