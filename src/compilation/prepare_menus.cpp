#include "compilation/prepare_menus.h"

#include "authoring/current_template.h"
#include "authoring/menus/disc_menu_template.h"
#include "foundation/files/paths.h"

bool PrepareMenus(LPerson& person, const DiscContent& content, LMovieManager& movie)
{
    movie.menu_mode = LMovieManager::MenuMode(content.menu_template);
    if (content.menu_template <= DiscMenuTemplate::kNoMenu)
        return true;
    const std::string folder = LGetCurrentTemplateFolder();
    std::string missing_file = LMakePath(folder, "template.xml");
    DiscMenuTemplate menu_template;
    if (menu_template.Load(folder) && menu_template.BuildMenus(movie, missing_file))
        return true;
    const std::string reason = LFormat("The menu of this disc needs %s, which can't be read.", missing_file);
    person.Ask({.text = reason + "\n\nPlease edit the menu and choose another picture or template.",
        .caption = "Disc Menu",
        .for_script = reason,
        .kind = LQuestion::Kind::Error});
    return false;
}
