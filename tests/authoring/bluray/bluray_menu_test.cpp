/*
 * Checks that Blu-ray menus look like the program's own drawing of them and lead to the right
 * films. Titles are put into a movie first, then BuildMenu turns them into pages with buttons. One
 * test writes only the menu files and compares the button pictures, the others author a disc and
 * send keys to a player. AverageDifference is the common measure for pictures, on the scale of a
 * single colour byte.
 */
#include "authoring/bluray/menu_files.h"
#include "authoring/menus/disc_menu_template.h"
#include "authoring/menus/draw_menu_page.h"
#include "foundation/files/standard_folders.h"
#include "image/files/image_files.h"
#include "judged_bluray.h"

#include <gmock/gmock.h>

// Titles and their names must be in the movie before this is called, since the pages are made from
// them. A failed assertion ends only this function, not the test.
static void BuildMenu(LMovieManager& movie, const char* name)
{
    DiscMenuTemplate menu_template;
    std::string missing_file;
    ASSERT_TRUE(menu_template.Load(LGetResourcePath("templates/") + name));
    ASSERT_TRUE(menu_template.BuildMenus(movie, missing_file)) << missing_file;
    movie.menu_mode = menu_template.type;
}

// Both pictures are compared as four bytes a pixel, so the page must have that layout already,
// while the other picture is converted. The button has to lie within the page. If one of the four
// bytes is off by 12 everywhere, the result is 12 / 4 = 3, which is just too much for the callers.
static double AverageDifference(const LImageBuffer& page, const MenuButton& button, const LImageBuffer& picture)
{
    LImageBuffer colours({LPixelFormat::BGRA32, button.width, button.height});
    EXPECT_TRUE(colours.ConvertFrom(picture));
    double sum = 0;
    for (int32_t y = 0; y < button.height; ++y)
        for (int32_t x = 0; x < button.width * 4; ++x)
            sum += std::abs(page.GetRow(button.y + y)[button.x * 4 + x] - colours.GetRow(y)[x]);
    return sum / button.height / button.width / 4;
}

// Players know few letters, and write none from right to left.
TEST(BlurayMenu, NamesAreWrittenAsInThePreview)
{
    LMovieManager movie;
    movie.is_blu_ray = true;
    const char* const names[] = {"U\u0308ber uns", "رحلة إلى البحر", "מסע אל הים", "海への旅", "Ταξίδι", "Rom"};
    // Asking for the number after the last title adds one, so the names go to titles 1 to 6.
    for (const char* name : names)
        movie.GetTitleSet(int(movie.GetTitles().size()) + 1).name = name;
    BuildMenu(movie, "gradient_list");
    TemporaryFolder disc;
    BlurayFolder folder(disc.Path());
    ASSERT_TRUE(folder.Create());
    RecordingProgress progress;
    ASSERT_EQ(WriteMenuFiles(progress, movie, {0, 1, 2, 3, 4, 5}, folder), LTaskResult::Done);
    int title = 0;
    for (const MenuPage& page : movie.GetDiscTitleSet().pages) {
        LImageBuffer drawn;
        DrawMenuPage(page, 1920, 1080, drawn);
        for (const MenuButton& button : page.buttons) {
            // Buttons that lead to other pages have no title. Skipping them keeps the count in
            // step with the file numbers, which start at 0 and run on across pages.
            if (button.page_link != MenuButton::kNoPageLink)
                continue;
            LImageBuffer picture;
            ASSERT_EQ(LoadFromFile(picture, folder.FindPlace(LFormat("Button%d_normal.jpg", title))), 24);
            EXPECT_LT(AverageDifference(drawn, button, picture), 3) << names[title];
            title++;
        }
    }
    // Without this, a menu with missing buttons would pass.
    EXPECT_EQ(title, 6);
}

TEST(BlurayMenuSlow, OneButtonPlaysAllFilms)
{
    BlurayDisc disc;
    disc.Movie().GetTitleSet(1).items = {MakeWideFilm({.duration = 2000})};
    // Starting with second 3 sets this film apart from the first, which shows only seconds 0 and
    // 1.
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
        // Each film starts with the second of its title's number, so the player's output tells
        // which one is running. The extra film of title 2 starts with 10 and makes title 6 the
        // playlist's item 6, counted from 0.
        disc.Movie().GetTitleSet(title).items = {MakeWideFilm({.duration = title == 1 ? 6000 : 2000}, title)};
    }
    disc.Movie().GetTitleSet(1).name = "Été à la plage";
    disc.Movie().GetTitleSet(2).name = "A name that is much too long for any button and is therefore cut somewhere";
    disc.Movie().GetTitleSet(2).items.push_back(MakeWideFilm({.duration = 2000}, 10));
    BuildMenu(disc.Movie(), "gradient_list");
    disc.Make();
    // After title 2 has ended, its button is still the chosen one: up leads to title 1, up again
    // to "Next". Enter then opens the second page, where another enter plays title 6.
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

    // The player knows only where the first title stands and how far it is to the next.
    const MenuPage& page = disc.Movie().GetDiscTitleSet().pages[0];
    LImageBuffer drawn, seen, button_seen;
    DrawMenuPage(page, 1920, 1080, drawn);
    // Play must have run before, as the pictures come from the player. The first one shows the
    // menu at the start, which is page 0.
    ASSERT_EQ(LoadFromFile(seen, disc.GetImage() + ".pictures/0.png"), 32);
    LNullTaskProgress progress;
    for (const MenuButton& button : page.buttons) {
        // The player marks the selected button, so its look may differ from the plain drawing.
        if (button.selected)
            continue;
        button_seen.Create(LImageFormat(seen.GetFormat().pixelFormat, button.width, button.height));
        // Cuts the button out of the player's picture at the place where the page has it, so text
        // that is shifted or cut differently raises the difference.
        LImageBuffer::CopyRect(progress, seen, button_seen, 0, 0, button.x, button.y, button.width, button.height);
        EXPECT_LT(AverageDifference(drawn, button, button_seen), 3) << button.label;
    }
}
