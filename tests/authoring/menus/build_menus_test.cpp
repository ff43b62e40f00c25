/*
 * Builds disc menus from small XML templates written on the spot and compares the resulting pages
 * with expected numbers. Wrap puts the menus into a template element, Template saves that text
 * beside a picture and loads it, and Build fills a movie with titles, runs the builder and returns
 * the movie for inspection. The television standard goes by way of a settings section that the
 * movie names, so the tests share that section and each Build writes it anew. Most expectations
 * stand in tables, where the text after a check tells which row broke.
 */
#include "authoring/menus/disc_menu_template.h"

#include "foundation/files/file.h"
#include "image/files/image_files.h"
#include "support/temporary_folder.h"
#include "video/settings/video_output_settings.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::Field;

struct Disc {
    int titles = 1;
    bool is_blu_ray = false;
    bool is_pal = false;
    bool is_wide = false;
};

// A template in a folder of its own, with a background "back.png".
class Template {
public:
    // The answer of Load is kept, not checked. The tests that call Build don't look at is_usable,
    // so a typing error in a template shows up there as missing pages.
    explicit Template(const std::string& text)
    {
        const LImageBuffer picture(LImageFormat(LPixelFormat::BGRA32, 8, 8));
        SaveToFile(picture, m_folder / "back.png");
        LReplaceFile(m_folder / "template.xml", text);
        is_usable = menu_template.Load(m_folder.Path());
    }

    LMovieManager Build(const Disc& disc)
    {
        VideoOutputSettings settings;
        settings.LoadSection(VideoFormat::Vob, "MenuTest");
        settings.vob.pal = disc.is_pal;
        settings.vob.widescreen = disc.is_wide;
        // Has to be saved before BuildMenus runs: the builder is handed just the movie, with the
        // name of the section.
        settings.Save();
        LMovieManager movie;
        movie.settings_section = settings.section;
        movie.is_blu_ray = disc.is_blu_ray;
        movie.volume_label = "Disc";
        // Titles count from 1, and with titles = 0 the loop makes none. The second has no name, so
        // its label must come from elsewhere; PagesLeadToThoseOfTheSameMenu expects the volume
        // label "Disc" there.
        for (int i = 1; i <= disc.titles; i++)
            movie.GetTitleSet(i).name = i == 2 ? "" : "Film " + std::to_string(i);
        is_built = menu_template.BuildMenus(movie, missing_file);
        return movie;
    }

    DiscMenuTemplate menu_template;
    bool is_usable;
    bool is_built = false;
    std::string missing_file;

private:
    TemporaryFolder m_folder;
};

// Type 3 spreads titles by maxitems, type 2 ignores that attribute; both begin a new page when
// there is no room.
std::string Wrap(int type, const std::string& menus)
{
    return "<template><name>Test</name><type>" + std::to_string(type) + "</type>" + menus + "</template>";
}

// Makes one button for each title, from y 100 downwards. A button becomes 10 higher than its
// height element says, here 40, so on an NTSC disc nine of them end at 100 + 9 * 40 = 460 of 480
// lines and a tenth has no room.
constexpr const char* kRow = "<title><button><label fontcolor=\"102030\"/><ypos>100</ypos><height>30</height>"
                             "<command>play</command></button></title>";

std::vector<std::string> GetLabels(const MenuPage& page)
{
    std::vector<std::string> labels;
    for (const MenuButton& button : page.buttons)
        labels.push_back(button.label);
    return labels;
}

// Compares position and size alone, so a failure here never comes from a label, colour or font.
auto Place(int x, int y, int width, int height)
{
    return AllOf(Field(&MenuItem::x, x), Field(&MenuItem::y, y), Field(&MenuItem::width, width),
        Field(&MenuItem::height, height));
}

} // namespace

TEST(BuildMenus, ItemsKeepTheirShapeOnEveryDisc)
{
    // Templates count in 480 lines, so PAL multiplies by 576 / 480 = 1.2 and Blu-ray by 1080 / 480
    // = 2.25. On a wide picture an item with a width first moves 66 to the right: 100 becomes 166,
    // then 199 on PAL and 373 on Blu-ray, fractions dropped. Without a width, 134 * 2.25 gives 301
    // and the item reaches the right edge, 301 + 1619 = 1920. The height gains 10 before it is
    // scaled, a missing y is 2 on every disc, and wild numbers end at 2000 or 1.
    const struct {
        Disc disc;
        std::string item;
        int x, y, width, height;
    } cases[] = {
        {{}, "<xpos>100</xpos><ypos>50</ypos><width>200</width><height>40</height>", 100, 50, 200, 50},
        {{.is_pal = true}, "<xpos>100</xpos><ypos>50</ypos><width>200</width><height>40</height>", 120, 60, 240, 60},
        {{.is_wide = true}, "<xpos>100</xpos><width>200</width>", 166, 2, 200, 50},
        {{.is_pal = true, .is_wide = true}, "<xpos>100</xpos><width>200</width>", 199, 2, 240, 60},
        {{.is_blu_ray = true}, "<xpos>100</xpos><width>200</width>", 373, 2, 450, 112},
        {{.is_blu_ray = true}, "<xpos>134</xpos>", 301, 2, 1619, 112},
        {{}, "<xpos>9999999999</xpos><width>-5</width><height>-99</height>", 2000, 2, 1, 1},
    };
    for (const auto& [disc, item, x, y, width, height] : cases) {
        // The same item goes in as a text and as a button, which proves that one rule places both.
        Template made(Wrap(2, "<menu><text>" + item + "</text><button>" + item + "</button></menu>"));
        const MenuPage page = made.Build(disc).GetDiscTitleSet().pages.at(0);
        EXPECT_THAT(page.texts, ElementsAre(Place(x, y, width, height))) << item;
        EXPECT_THAT(page.background_texts, ElementsAre(Place(x, y, width, height))) << item;
        EXPECT_EQ(page.buttons.at(0).x, x) << item;
        EXPECT_EQ(page.buttons.at(0).width, width) << item;
    }
}

TEST(BuildMenus, ButtonsStandOneBelowTheOther)
{
    // The first ypos counts, the 7 of the second button doesn't: it follows directly below the
    // first. Heights of 40 + 10 give the steps of 50.
    Template made(
        Wrap(2, "<menu><button><ypos>100</ypos><height>40</height></button>"
                "<button><ypos>7</ypos><height>40</height></button><button><height>40</height></button></menu>"));
    const MenuPage page = made.Build({}).GetDiscTitleSet().pages.at(0);
    EXPECT_THAT(
        page.buttons, ElementsAre(Field(&MenuItem::y, 100), Field(&MenuItem::y, 150), Field(&MenuItem::y, 200)));
    EXPECT_TRUE(page.buttons[0].selected);
    EXPECT_FALSE(page.buttons[1].selected);
}

TEST(BuildMenus, ButtonsLeadWhereTheTemplateSays)
{
    // A button without a command leads nowhere. The fifth of five title buttons is looked at, so a
    // play command without a title must find title 5 by itself, while one with a title goes there.
    // The chapter is 1 unless given, "root" means title 0, and spaces or capitals around and in
    // the command don't matter.
    const struct {
        std::string command;
        MenuTarget target;
    } cases[] = {
        {"", {}},
        {"<command title=\"root\" menu=\"2\">menu</command>", {.title = 0, .menu = 2}},
        {"<command title=\"3\" menu=\"1\">menu</command>", {.title = 3, .menu = 1}},
        {"<command chapter=\"3\"> Play </command>", {.title = 5, .chapter = 3}},
        {"<command title=\"2\">play</command>", {.title = 2, .chapter = 1}},
    };
    for (const auto& [command, target] : cases) {
        // The height of 1 keeps the five buttons on one page, where at(4) finds the last.
        Template made(Wrap(2, "<menu><title><button><height>1</height>" + command + "</button></title></menu>"));
        EXPECT_EQ(made.Build({.titles = 5}).GetDiscTitleSet().pages.at(0).buttons.at(4).target, target) << command;
    }
}

TEST(BuildMenus, TitlesAreSpreadOverPages)
{
    // The numbers include the buttons that turn pages. Nine titles at four a page make 4 + Next, 4
    // + Next + Previous and 1 + Previous, thus 5, 6, 2. Without maxitems type 3 takes five titles.
    // Where room runs out, one of the nine places goes to Next, so ten titles become 8 + 1 and 2 +
    // 1. A menu without titles still has an empty page, except with one title a page, when it has
    // none.
    const struct {
        std::string what;
        int type;
        std::string attributes;
        Disc disc;
        std::vector<int> buttons; // on each page
    } cases[] = {
        {"as many as wanted", 3, "maxitems=\"4\"", {.titles = 9}, {5, 6, 2}},
        {"the last page is full", 3, "maxitems=\"3\"", {.titles = 6}, {4, 4}},
        {"five without a wish", 3, "", {.titles = 6}, {6, 2}},
        {"no titles yet", 3, "", {.titles = 0}, {0}},
        {"no titles yet, one a page", 3, "maxitems=\"1\"", {.titles = 0}, {}},
        {"no pages wanted", 2, "maxitems=\"5\"", {.titles = 9}, {9}},
        {"no room", 2, "", {.titles = 10}, {9, 3}},
        {"no room, though wanted", 3, "maxitems=\"99\"", {.titles = 10}, {9, 3}},
        {"no room on Blu-ray", 2, "", {.titles = 12, .is_blu_ray = true}, {9, 5}},
    };
    for (const auto& [what, type, attributes, disc, buttons] : cases) {
        Template made(Wrap(type, "<menu " + attributes + ">" + kRow + "</menu>"));
        std::vector<int> found;
        std::set<int> page_button_places;
        const LMovieManager movie = made.Build(disc);
        for (const MenuPage& page : movie.GetDiscTitleSet().pages) {
            found.push_back(int(page.buttons.size()));
            for (const MenuButton& button : page.buttons) {
                // No case is PAL, so 480 lines hold for every DVD here.
                EXPECT_LE(button.y + button.height, disc.is_blu_ray ? 1080 : 480) << what;
                if (button.page_link != MenuButton::kNoPageLink)
                    page_button_places.insert(button.y);
            }
        }
        EXPECT_EQ(found, buttons) << what;
        // Next and Previous share one height on all pages; the set is empty when there is a single
        // page.
        EXPECT_LE(page_button_places.size(), 1u) << what << ": they don't jump from page to page";
    }
}

TEST(BuildMenus, ADvdPageHasAsManyButtonsAsPlayersKnow)
{
    // A height of -9 + 10 leaves 1 line for a button, so it isn't the room that ends a page but
    // the limit of 36. The first page has 35 titles and Next, the second 34 with both page
    // buttons, and 30 titles remain for the third.
    Template made(Wrap(2, "<menu><title><button><height>-9</height></button></title></menu>"));
    const std::vector<MenuPage> pages = made.Build({.titles = 99}).GetDiscTitleSet().pages;
    ASSERT_EQ(pages.size(), 3u);
    EXPECT_EQ(pages[1].buttons.size(), 36u);
    EXPECT_EQ(pages[2].buttons.back().label, "Previous");
}

TEST(BuildMenus, PagesLeadToThoseOfTheSameMenu)
{
    // One title a page gives three pages to each menu. The third menu belongs to a title 4 that
    // the movie lacks, and building must not add it.
    const std::string list = std::string("maxitems=\"1\">") + kRow + "</menu>";
    Template made(Wrap(3, "<menu " + list + "<menu title=\"2\" " + list + "<menu title=\"4\" " + list));
    LMovieManager movie = made.Build({.titles = 3});
    EXPECT_EQ(movie.GetTitles().size(), 3u) << "a menu of a title that isn't there makes none";
    // Title 0 stands for the menu of the disc. Its pages and those of title 2 must look alike, but
    // link within their own set.
    for (const int title : {0, 2}) {
        const std::vector<MenuPage>& pages = (title ? movie.GetTitleSet(title) : movie.GetDiscTitleSet()).pages;
        ASSERT_EQ(pages.size(), 3u);
        EXPECT_THAT(GetLabels(pages[0]), ElementsAre("Film 1", "Next"));
        EXPECT_THAT(GetLabels(pages[1]), ElementsAre("Disc", "Next", "Previous")) << "a title without a name";
        EXPECT_THAT(GetLabels(pages[2]), ElementsAre("Film 3", "Previous"));
        const MenuButton& next = pages[1].buttons[1];
        const MenuButton& previous = pages[1].buttons[2];
        // Menus count from 1 in a target, so pages[1] is menu 2 and its neighbours are 3 and 1.
        EXPECT_EQ(next.target, (MenuTarget{.title = title, .menu = 3}));
        EXPECT_EQ(next.page_link, MenuButton::kNextPage);
        EXPECT_EQ(next.color, (LGuiColor{{0x10, 0x20, 0x30}}));
        EXPECT_EQ(previous.target, (MenuTarget{.title = title, .menu = 1}));
        EXPECT_EQ(previous.page_link, MenuButton::kPreviousPage);
        EXPECT_LT(previous.x, next.x);
        // Buttons count from 1 as well: 2 is Next and 3 is Previous, though Previous stands
        // further left.
        EXPECT_EQ(previous.right, 2) << "the arrow leads to the button on that side";
        EXPECT_EQ(next.left, 3);
    }
}

TEST(BuildMenus, LabelsAreWrittenAsTheTemplateSays)
{
    // Colours are read in pairs of digits from the front. "0xff" fills red alone and leaves the
    // others 0, and "#FF0000" is read as #F, F0, 00, where # counts as 3, giving 3F F0 00. A font
    // file that is missing falls back to Arial, and an unknown align to the centre.
    const struct {
        std::string attributes;
        LGuiColor color;
        std::string family;
        MenuItem::Align align;
    } cases[] = {
        {"", {{255, 255, 255}}, "Arial", MenuItem::kCentre},
        {"fontcolor=\"FF8000\" align=\"LEFT\"", {{255, 128, 0}}, "Arial", MenuItem::kLeft},
        {"fontcolor=\"0xff\" align=\"top\"", {{255, 0, 0}}, "Arial", MenuItem::kTop},
        {"fontcolor=\"#FF0000\" fontfile=\"missing.ttf\"", {{0x3F, 0xF0, 0}}, "Arial", MenuItem::kCentre},
        {"fontname=\"Serif\" align=\"diagonal\"", {{255, 255, 255}}, "Serif", MenuItem::kCentre},
    };
    for (const auto& [attributes, color, family, align] : cases) {
        Template made(Wrap(2, "<menu><text><label " + attributes + ">Title</label></text></menu>"));
        const MenuItem text = made.Build({}).GetDiscTitleSet().pages.at(0).texts.at(0);
        EXPECT_EQ(text.label, "Title");
        EXPECT_EQ(text.color, color) << attributes;
        EXPECT_EQ(text.font.GetFamilyName(), family);
        EXPECT_EQ(text.align, align);
        EXPECT_EQ(text.font.GetHeight(), 32);
    }
}

TEST(BuildMenus, ABackgroundThatIsMissingIsNamed)
{
    // A relative name is looked up in the template's folder. The one under /gone must fail
    // although a back.png lies there, so the bare file name is not enough. An empty name counts as
    // a missing file, too.
    const struct {
        std::string file;
        bool is_built;
    } cases[] = {{"./back.png", true}, {"back.png", true}, {"/gone/elsewhere/back.png", false}, {"none.png", false},
        {"", false}};
    for (const auto& [file, is_built] : cases) {
        Template made(Wrap(2, "<menu><background file=\"" + file + "\"/></menu>"));
        const LMovieManager movie = made.Build({});
        EXPECT_EQ(made.is_built, is_built) << file;
        // Every string ends with "", so this check says something just for the two failures that
        // have a name.
        EXPECT_THAT(made.missing_file, testing::EndsWith(is_built ? "" : file));
        // A failed build leaves the movie without any page, not with half a menu.
        EXPECT_EQ(movie.GetDiscTitleSet().pages.size(), is_built ? 1u : 0u);
    }
}

TEST(BuildMenus, ADamagedBackgroundIsNamedAsThePersonKnowsIt)
{
    Template made(Wrap(2, "<menu><background file=\"/photos/sea.png\"/></menu>"));
    // The template keeps copies of pictures under "copies", with their old path below it. This one
    // exists but can't be decoded, and the name reported must be the one in the template, not that
    // of the copy.
    const std::string copy = made.menu_template.folder + "/copies/photos";
    std::filesystem::create_directories(copy);
    std::ofstream(copy + "/sea.png") << "half a picture";
    made.Build({});
    EXPECT_EQ(made.missing_file, "/photos/sea.png");
}

TEST(DiscMenuTemplate, WhatCantBeUsedIsNotLoaded)
{
    // A name, a type and a root element "template" are needed, and the XML must be complete. A
    // maxitems of 0 spoils type 3, even in the second menu, but not type 2, which doesn't use it.
    // Type 0 does without menus.
    const struct {
        std::string text;
        bool is_usable;
    } cases[] = {
        {Wrap(3, "<menu/>"), true},
        {Wrap(0, ""), true},
        {Wrap(2, "<menu maxitems=\"0\"/>"), true},
        {Wrap(3, "<menu/><menu maxitems=\"0\"/>"), false},
        {"<template><name>Test</name></template>", false},
        {"<template><type>2</type></template>", false},
        {"<menu/>", false},
        {"<template><name>Test</na", false},
        {"", false},
    };
    for (const auto& [text, is_usable] : cases)
        EXPECT_EQ(Template(text).is_usable, is_usable) << text;
    EXPECT_FALSE(DiscMenuTemplate().Load("/nowhere"));
}
