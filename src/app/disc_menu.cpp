/*
 * Builds an LMovieManager from the compilation's films, disc kind and label, runs the menu creator
 * on it, and stores the template that comes back in the compilation.
 */
#include "app/main_dialog.h"
#include "authoring/menucreator/disc_menu_creator.h"
#include "compilation/video_burning.h"
#include "services/related_programs.h"
#include "windows/content_view.h"

void MainDialog::CreateMenu()
{
    const DiscContent& content = m_compilation.Content();
    if (content.films.empty()) {
        m_person->Ask({.text = "To create a menu for this disc you must first add videos to it.",
            .caption = "No Videos",
            .kind = LQuestion::Kind::Error});
        return;
    }
    LMovieManager movie;
    movie.is_blu_ray = content.disk_type == kVideoBluRay;
    movie.volume_label = content.files.Label();
    SyncTitlesToAuthor(content, movie);
    OfferProgram(kVideoEditor);
    // No value means that no template was chosen; the one in the compilation then stays.
    if (const auto type = RunDiscMenuCreator(ContentView(), std::move(movie)))
        m_compilation.SetMenuTemplate(*type);
}
