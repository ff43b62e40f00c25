/*
 * Authors small discs with menus and compares what the judges read from the result with texts
 * written by hand. A test fills the movie of a Disc with a menu mode, films and pages, calls Make,
 * and only then asks Walk, CheckTables or LookAtPictures, since these run on what Make has
 * written. The picture format comes from the saved settings and not from the movie, so a test
 * works on one Disc at a time. One test needs no disc: it asks DvdNavigation directly how many
 * commands the targets of a page take.
 */
#include "authoring/dvd/dvd_navigation.h"

#include "judged_disc.h"

#include <gmock/gmock.h>
#include <regex>

namespace {

using MenuMode = LMovieManager::MenuMode;

// Buttons below each other, as large as a fifth of the page's height allows.
MenuPage MakePage(const std::vector<MenuTarget>& targets)
{
    MenuPage page;
    for (const MenuTarget& target : targets) {
        MenuButton button;
        button.x = 64;
        // The size is read before the button is added, so the first button is at 40 and the fifth
        // at 40 + 80 * 4 = 360, where it ends at 420. Neighbours are 20 apart.
        button.y = 40 + 80 * int(page.buttons.size());
        button.width = 320;
        button.height = 60;
        button.label = LFormat("Title %d", target.title);
        button.target = target;
        page.AddButton(button);
    }
    return page;
}

// The menu member keeps its default, which makes this a place in a film. Chapters count from 1,
// and a film without marks still has chapter 1.
constexpr MenuTarget Chapter(int title, int chapter)
{
    return {.title = title, .chapter = chapter};
}

// Title 0 stands for the disc's own menu: the walk shows Page(0, 2) as VMGM/2 and Page(2, 1) as
// VTS2/1.
constexpr MenuTarget Page(int title, int page)
{
    return {.title = title, .menu = page};
}

} // namespace

// A button of each kind, in the disc's menu and in that of a title.
TEST(DvdMenuSlow, ButtonsLeadWhereTheyPromise)
{
    // Both standards in both shapes share one expected text, so no target or time may depend on
    // the format.
    for (const Format& format : {Format{true, true}, {true, false}, {false, true}, {false, false}}) {
        Disc disc(format);
        LMovieManager& movie = disc.Movie();
        movie.menu_mode = MenuMode::Menu;
        // The marks leave out the start of the film, so two of them make three chapters, at 0, 2
        // and 4 seconds.
        movie.GetTitleSet(1).items = {MakeFilm({.duration = 6000, .chapters = {2000, 4000}})};
        // The second argument shifts the pictures: this film goes on where the 6 seconds of title
        // 1 stop, and title 3 goes on at 6 + 4 = 10. No two chapters start with the same picture,
        // so a jump into the wrong film shows.
        movie.GetTitleSet(2).items = {MakeFilm({.duration = 4000, .chapters = {2000}}, 6)};
        movie.GetTitleSet(3).items = {MakeFilm({.duration = 1000}, 10)};
        movie.GetDiscTitleSet().pages = {MakePage({Chapter(1, 1), Chapter(1, 3), Chapter(2, 2), Page(0, 2)}),
            MakePage({Chapter(3, 1), Page(2, 1), Page(0, 1)})};
        // A DVD has no direct jump from the menu of one title set to a film of another. Chapter(1,
        // 2) and Chapter(3, 1) therefore have to go by way of the disc's menu and still arrive at
        // the right chapter.
        movie.GetTitleSet(2).pages = {
            MakePage({Chapter(2, 1), Chapter(2, 2), Chapter(1, 2), Chapter(3, 1), Page(2, 2)}), MakePage({Page(0, 2)})};
        movie.GetTitleSet(3).pages = {MakePage({Page(2, 1), Chapter(1, 3)})};
        disc.Make();
        // Positions and picture details are cut out, which leaves a text that fits all formats.
        // Both alternatives are replaced by the same arrow, hence the odd "1 lit ->," where a
        // picture was described. Times of chapters stay, as no colon stands before their "at".
        EXPECT_EQ(std::regex_replace(disc.Walk(), std::regex(": at [^>]* ->|, picture [^,]*"), " ->"),
            "first play -> menu VMGM/1\n"
            "menu VMGM/1: 4 buttons, 1 lit ->, left alone -> stays\n"
            "menu VMGM/1 button 1 -> title 1 chapter 1 at 0:00:00.000\n"
            "menu VMGM/1 button 2 -> title 1 chapter 3 at 0:00:04.000\n"
            "menu VMGM/1 button 3 -> title 2 chapter 2 at 0:00:02.000\n"
            "menu VMGM/1 button 4 -> menu VMGM/2\n"
            "menu VMGM/2: 3 buttons, 1 lit ->, left alone -> stays\n"
            "menu VMGM/2 button 1 -> title 3 chapter 1 at 0:00:00.000\n"
            "menu VMGM/2 button 2 -> menu VTS2/1\n"
            "menu VMGM/2 button 3 -> menu VMGM/1\n"
            "menu VTS2/1: 5 buttons, 1 lit ->, left alone -> stays\n"
            "menu VTS2/1 button 1 -> title 2 chapter 1 at 0:00:00.000\n"
            "menu VTS2/1 button 2 -> title 2 chapter 2 at 0:00:02.000\n"
            "menu VTS2/1 button 3 -> title 1 chapter 2 at 0:00:02.000\n"
            "menu VTS2/1 button 4 -> title 3 chapter 1 at 0:00:00.000\n"
            "menu VTS2/1 button 5 -> menu VTS2/2\n"
            "menu VTS2/2: 1 buttons, 1 lit ->, left alone -> stays\n"
            "menu VTS2/2 button 1 -> menu VMGM/2\n"
            "menu VTS3/1: 2 buttons, 1 lit ->, left alone -> stays\n"
            "menu VTS3/1 button 1 -> menu VTS2/1\n"
            "menu VTS3/1 button 2 -> title 1 chapter 3 at 0:00:04.000\n"
            "title 1 chapter 1 at 0:00:00.000 -> title 1 chapter 2\n"
            "title 1 chapter 2 at 0:00:02.000 -> title 1 chapter 3\n"
            "title 1 chapter 3 at 0:00:04.000 -> menu VMGM/1\n"
            "title 1 ends -> menu VMGM/1\n"
            "title 1 keys: menu -> menu VMGM/1, top menu -> menu VMGM/1\n"
            "title 2 chapter 1 at 0:00:00.000 -> title 2 chapter 2\n"
            "title 2 chapter 2 at 0:00:02.000 -> menu VMGM/1\n"
            "title 2 ends -> menu VMGM/1\n"
            "title 2 keys: menu -> menu VTS2/1, top menu -> menu VMGM/1\n"
            "title 3 chapter 1 at 0:00:00.000 -> menu VMGM/1\n"
            "title 3 ends -> menu VMGM/1\n"
            "title 3 keys: menu -> menu VTS3/1, top menu -> menu VMGM/1\n"
            "3 titles, 5 menus, 15 buttons, 0 problems\n");
        EXPECT_EQ(disc.CheckTables(), "");
        // Only buttons that lead to a chapter are listed, so button 4 of VMGM/1 is missing. The
        // values rise by 10 a second from 25: title 2 chapter 2 starts 2 seconds into a film
        // shifted by 6, which gives 25 + 10 * 8 = 105.
        EXPECT_THAT(disc.LookAtPictures(), testing::StartsWith("menu VMGM/1 button 1: 25\n"
                                                               "menu VMGM/1 button 2: 65\n"
                                                               "menu VMGM/1 button 3: 105\n"
                                                               "menu VMGM/2 button 1: 125\n"
                                                               "menu VTS2/1 button 1: 85\n"
                                                               "menu VTS2/1 button 2: 105\n"
                                                               "menu VTS2/1 button 3: 45\n"
                                                               "menu VTS2/1 button 4: 125\n"
                                                               "menu VTS3/1 button 2: 65\n"));
    }
}

// A film notes them in commands, and has room for 128, one of them for its end.
TEST(DvdMenu, MayHaveAButtonForEachOfManyChapters)
{
    LMovieManager movie;
    movie.menu_mode = MenuMode::Menu;
    movie.GetTitleSet(1).items.resize(1);
    movie.GetDiscTitleSet().pages.resize(1);
    // The list holds the number of chapters of each title, here 99 for the only one.
    DvdNavigation navigation(movie, {99});
    // The returned command isn't needed. Asking for it is what makes the navigation note the
    // target, so this has to come before GetCommandsBefore.
    for (int chapter = 1; chapter <= 99; chapter++)
        navigation.GetCommand(0, Chapter(1, chapter));
    // With the one command for the end these make 128, so the room is used up but not exceeded.
    EXPECT_EQ(navigation.GetCommandsBefore(1).size(), 127u);
}

// What follows a film, and what the disc begins with.
TEST(DvdMenu, TitlesComeBackToTheirMenu)
{
    const std::vector<MenuPage> page = {MakePage({Chapter(1, 1), Chapter(2, 1)})};
    // Only the first of these targets exists. A missing chapter falls back to the first of its
    // title, a missing title or page of the disc to the disc's menu, and the page of a title
    // without a menu to that title's first chapter.
    const std::vector<MenuPage> with_missing_places = {
        MakePage({Chapter(1, 1), Chapter(2, 9), Chapter(3, 1), Page(2, 1), Page(0, 7)})};
    // The lines are parts that the walk must contain, not all of it. The cases show an order of
    // preference: the disc's menu comes first, then that of the first title that has one, and
    // without any page the titles play one after the other even in Menu mode. Mode None ignores
    // pages that are there.
    const struct {
        const char* description;
        MenuMode mode;
        std::vector<MenuPage> disc_pages;
        std::vector<MenuPage> title_pages;
        std::vector<std::string> lines;
        // It is last and has a default, so that only cases with a menu for title 2 need to name
        // it.
        std::vector<MenuPage> second_pages = {};
    } cases[] = {
        {"chained", MenuMode::NextTitle, page, {},
            {"first play -> menu VMGM/1", "title 1 ends -> title 2 chapter 1", "title 2 ends -> menu VMGM/1"}},
        {"back to the menu", MenuMode::Menu, page, {},
            {"first play -> menu VMGM/1", "title 1 ends -> menu VMGM/1", "title 2 ends -> menu VMGM/1"}},
        {"pages of a template without a menu", MenuMode::None, page, page,
            {"first play -> title 1 chapter 1", "title 1 ends -> title 2 chapter 1", "title 2 ends -> stop"}},
        {"only a title's menu", MenuMode::Menu, {}, page,
            {"first play -> menu VTS1/1", "title 1 ends -> menu VTS1/1", "title 2 ends -> menu VTS1/1"}},
        {"each title's menu", MenuMode::Menu, {}, page, {"first play -> menu VTS1/1"}, page},
        {"only the second title's menu", MenuMode::Menu, {}, {}, {"first play -> menu VTS2/1"}, page},
        {"no page at all", MenuMode::Menu, {}, {},
            {"first play -> title 1 chapter 1", "title 1 ends -> title 2 chapter 1"}},
        {"buttons for what isn't there", MenuMode::Menu, with_missing_places, {},
            {"menu VMGM/1 button 2 -> title 2 chapter 1", "menu VMGM/1 button 3 -> menu VMGM/1",
                "menu VMGM/1 button 4 -> title 2 chapter 1", "menu VMGM/1 button 5 -> menu VMGM/1"}},
    };
    for (const auto& [description, mode, disc_pages, title_pages, lines, second_pages] : cases) {
        SCOPED_TRACE(description);
        Disc disc({});
        disc.Movie().menu_mode = mode;
        disc.Movie().GetTitleSet(1).items = {MakeFilm({.duration = 600})};
        disc.Movie().GetTitleSet(2).items = {MakeFilm({.duration = 600})};
        disc.Movie().GetDiscTitleSet().pages = disc_pages;
        disc.Movie().GetTitleSet(1).pages = title_pages;
        disc.Movie().GetTitleSet(2).pages = second_pages;
        disc.Make();
        // Without the position, a line about a button reads "menu VMGM/1 button 2 -> title 2
        // chapter 1", as the cases have it.
        const std::string walk = std::regex_replace(disc.Walk(), std::regex(": at [^>]* ->"), " ->");
        for (const std::string& line : lines)
            EXPECT_THAT(walk, testing::HasSubstr(line));
        // The leading blank matters: without it "10 problems" would match, too.
        EXPECT_THAT(walk, testing::HasSubstr(" 0 problems"));
        EXPECT_EQ(disc.CheckTables(), "");
    }
}

// A DVD knows no more than 36 buttons on a page, and none outside of the picture.
TEST(DvdMenu, ButtonsStayInsideThePicture)
{
    Disc disc({});
    MenuPage page;
    for (int i = 0; i < 40; i++) {
        MenuButton button;
        // With a width of 200 the button would reach to 900, but a DVD picture is 720 wide. The
        // place expected below, 656 with a width of 64, ends exactly at 720.
        button.x = 700;
        // The 36th button starts at 16 * 35 = 560 and ends at 574, just inside the 576 lines of
        // PAL. The 37th would start at 576, below the picture.
        button.y = 16 * i;
        button.width = 200;
        button.height = 14;
        button.target = Chapter(1, 1);
        page.AddButton(button);
    }
    disc.Movie().menu_mode = MenuMode::Menu;
    disc.Movie().GetTitleSet(1).items = {MakeFilm({.duration = 600})};
    disc.Movie().GetDiscTitleSet().pages = {page};
    disc.Make();
    const std::string walk = disc.Walk();
    EXPECT_THAT(walk, testing::HasSubstr("menu VMGM/1: 36 buttons"));
    EXPECT_THAT(walk, testing::HasSubstr("button 36: at 656,560 size 64x14 inside"));
    EXPECT_THAT(walk, testing::HasSubstr(" 0 problems"));
}
