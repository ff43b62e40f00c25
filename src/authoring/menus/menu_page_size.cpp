/*
 * Chooses the layout size of menu pages from the kind of disc, television standard and aspect.
 */
#include "authoring/menus/menu_page_size.h"

LImageSize GetMenuPageSize(const LMovieManager& movie)
{
    return movie.is_blu_ray ? LImageSize{1920, 1080} : GetDvdMenuPageSize(movie.LoadSettings().vob);
}

LImageSize GetDvdMenuPageSize(const VideoOutputSettings::Vob& settings)
{
    if (settings.pal)
        return {settings.widescreen ? 1024 : 768, 576};
    // 480 * 16 / 9 is 853.3, so wide pages get 853.
    return {settings.widescreen ? 853 : 640, 480};
}
