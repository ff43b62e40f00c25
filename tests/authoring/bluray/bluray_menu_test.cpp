#include "authoring/bluray/menu_files.h"
#include "authoring/menus/disc_menu_template.h"
#include "foundation/files/standard_folders.h"
#include "judged_bluray.h"

#include <gmock/gmock.h>

static void BuildMenu(LMovieManager& movie, const char* name)
{
    DiscMenuTemplate menu_template;
    std::string missing_file;
    ASSERT_TRUE(menu_template.Load(LGetResourcePath("templates/") + name));
    ASSERT_TRUE(menu_template.BuildMenus(movie, missing_file)) << missing_file;
    movie.menu_mode = LMovieManager::MenuMode(menu_template.type);
}

// Players only have the font that is on the disc. No font for letters has flags, and Macs write accents separately.
TEST(BlurayMenu, NamesHaveOnlyWhatPlayersCanDraw)
{
    LMovieManager movie;
    movie.is_blu_ray = true;
    for (const char* name : {"U\u0308ber uns", "Rom \U0001F1EE\U0001F1F9", "\U0001F1EE\U0001F1F9"})
        movie.GetTitleSet(int(movie.GetTitles().size()) + 1).name = name;
    BuildMenu(movie, "gradient_list");
    TemporaryFolder disc;
    BlurayFolder folder(disc.Path());
    ASSERT_TRUE(folder.Create());
    RecordingProgress progress;
    ASSERT_EQ(WriteMenuFiles(progress, movie, {0, 1, 2}, folder), LTaskResult::Done) << folder.GetFailureReason();
    std::string titles;
    LReadFileBytes(folder.FindPlace("titles.txt"), titles);
    EXPECT_EQ(titles, "3\n\u00DCber uns\nRom\nTitle 3\n");
}

TEST(BlurayMenuSlow, OneButtonPlaysAllFilms)
{
    BlurayDisc disc;
    disc.Movie().GetTitleSet(1).items = {MakeWideFilm({.duration = 2000})};
    disc.Movie().GetTitleSet(2).items = {MakeWideFilm({.duration = 2000}, 3)};
    BuildMenu(disc.Movie(), "gradient");
    disc.Make();
    EXPECT_THAT(disc.Judge(), testing::HasSubstr("1 playlists, 0 problems\n"));
    EXPECT_EQ(disc.Play("enter watch watch enter menu"), "start -> menu\n"
                                                         "enter -> 01000 item 0 second 0\n"
                                                         "watch -> 01000 item 1 second 3\n"
                                                         "watch -> menu\n"
                                                         "enter -> 01000 item 0 second 0\n"
                                                         "menu -> menu\n");
}

// Five titles a page; before the first one comes "Next". The second title has two films. The first one is left early,
// and must not go on behind the menu.
TEST(BlurayMenuSlow, EachTitleIsChosenAndComesBack)
{
    BlurayDisc disc;
    for (int title = 1; title <= 6; title++) {
        disc.Movie().GetTitleSet(title).name = LFormat("Film %d", title);
        disc.Movie().GetTitleSet(title).items = {MakeWideFilm({.duration = title == 1 ? 6000 : 2000}, title)};
    }
    disc.Movie().GetTitleSet(1).name = "Été à la plage";
    disc.Movie().GetTitleSet(2).name = "A name that is much too long for any button and is therefore cut somewhere";
    disc.Movie().GetTitleSet(2).items.push_back(MakeWideFilm({.duration = 2000}, 10));
    BuildMenu(disc.Movie(), "gradient_list");
    disc.Make();
    EXPECT_EQ(disc.Play("enter menu down enter watch watch up up enter enter watch"),
        "start -> menu\n"
        "enter -> 01000 item 0 second 1\n"
        "menu -> menu\n"
        "down -> menu\n"
        "enter -> 01000 item 1 second 2\n"
        "watch -> 01000 item 2 second 10\n"
        "watch -> menu\n"
        "up -> menu\n"
        "up -> menu\n"
        "enter -> menu\n"
        "enter -> 01000 item 6 second 6\n"
        "watch -> menu\n");
}
