/*
 * Builds the menus of a disc from the current template on a worker thread, drops those that no
 * button leads out of, and words the error when a file for them can't be read.
 */
#include "compilation/prepare_menus.h"

#include "authoring/current_template.h"
#include "authoring/menus/disc_menu_template.h"
#include "foundation/files/paths.h"
#include "foundation/threads/threaded_task.h"

#include <algorithm>

// Templates may come from anybody. A player that gets to a menu without a button stays there for ever; without such a
// menu the films play.
static void RemoveDeadEnds(LMovieManager& movie)
{
    // One button on one page is enough to keep all pages of a title set; they are cleared only
    // together.
    const auto remove = [](std::vector<MenuPage>& pages) {
        if (std::ranges::all_of(pages, [](const MenuPage& page) { return page.buttons.empty(); }))
            pages.clear();
    };
    remove(movie.GetDiscTitleSet().pages);
    for (int title = 1; title <= int(movie.GetTitles().size()); title++)
        remove(movie.GetTitleSet(title).pages);
}

bool PrepareMenus(LTaskProgress& progress, const DiscContent& content, LMovieManager& movie, std::string& missing_file)
{
    movie.menu_mode = content.menu_template;
    if (!content.HasMenu())
        return true;
    bool is_built = false;
    LRunThreaded(progress, [&](LTaskProgress& task) { // pictures of cameras take seconds
        const std::string folder = LGetCurrentTemplateFolder();
        // Set before loading, so that a template that fails to load is itself named as the missing
        // file.
        missing_file = LMakePath(folder, "template.xml");
        DiscMenuTemplate menu_template;
        if (!menu_template.Load(folder))
            return LTaskResult::Failed;
        menu_template.task = &task;
        is_built = menu_template.BuildMenus(movie, missing_file);
        return LTaskResult::Done;
    });
    // Cancelling also leaves is_built false, but nothing is missing then: the result is true with
    // an empty missing_file, and the caller has to ask progress whether the menus are complete.
    if (!is_built && !progress.IsCancelled())
        return false;
    missing_file.clear();
    RemoveDeadEnds(movie);
    return true;
}

void TellWhatMenuLacks(LPerson& person, const std::string& missing_file)
{
    const std::string reason = LFormat("The menu of this disc needs %s, which can't be read.", missing_file);
    person.Ask({.text = reason + "\n\nPlease edit the menu and choose another picture or template.",
        .caption = "Disc Menu",
        .for_script = reason,
        .kind = LQuestion::Kind::Error});
}
