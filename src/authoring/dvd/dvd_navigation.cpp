/*
 * Turns the targets of menu buttons into commands that a player obeys where the button stands.
 * GetCommand first brings a target within range, then takes the direct way if there is one, or
 * leads through a numbered chain of the disc's menu. On the way it notes which chapters are aimed
 * at and which titles a menu leaves for. GetChains and GetCommandsBefore build the other ends of
 * those ways from these notes, so they have to be asked after the last button.
 */
#include "authoring/dvd/dvd_navigation.h"

#include "foundation/settings/settings.h"

#include <algorithm>

static bool HasMenus(const LMovieManager& movie)
{
    const auto has_pages = [](const AuthoringItem& item) { return !item.pages.empty(); };
    return movie.WantsMenus() && (has_pages(movie.GetDiscTitleSet()) || std::ranges::any_of(movie.GetTitles(), has_pages));
}

// Takes one chapter count for each title, in the movie's order. Without menus all page counts are
// 0, so the other methods need not ask again.
DvdNavigation::DvdNavigation(const LMovieManager& movie, std::vector<int> chapter_counts)
    : m_movie(movie)
    , m_has_menus(::HasMenus(movie))
    , m_disc_pages(m_has_menus ? int(movie.GetDiscTitleSet().pages.size()) : 0)
{
    for (size_t i = 0; i < chapter_counts.size(); i++)
        m_titles.push_back({chapter_counts[i], m_has_menus ? int(movie.GetTitles()[i].pages.size()) : 0});
}

// The disc's own first page comes first, then the first title that has a menu, then just title 1.
// With no disc pages and three titles of which only the second has a menu, home is chain 0 + 3 + 2
// = 5.
int DvdNavigation::FindHome() const
{
    if (m_disc_pages > 0)
        return 1;
    const auto with_menu = std::ranges::find_if(m_titles, [](const Title& title) { return title.pages > 0; });
    return with_menu != m_titles.end() ? FindMenuChain(int(with_menu - m_titles.begin()) + 1) : FindTitleChain(1);
}

DvdCommand DvdNavigation::GetFirst() const
{
    return m_has_menus ? dvd::JumpToDiscMenu(FindHome()) : dvd::PlayTitle(1);
}

DvdCommand DvdNavigation::GetCommand(int menu, const MenuTarget& target)
{
    MenuTarget place = target;
    if (place.title < 0 || place.title > GetCount() ||
        (place.title == 0 && (place.menu < 1 || place.menu > m_disc_pages)))
        return dvd::JumpToDiscMenu(FindHome());
    // This must come after the range check, which keeps the index valid.
    if (place.title > 0 && place.menu > 0 && m_titles[place.title - 1].pages == 0)
        place = {.title = place.title, .chapter = 1}; // its menu is missing
    if (place.title > 0)
        place.chapter = std::min(place.chapter, m_titles[place.title - 1].chapters);
    return menu == 0 ? GetCommandInDiscMenu(place) : GetCommandInTitleMenu(menu, place);
}

DvdCommand DvdNavigation::GetCommandInDiscMenu(const MenuTarget& target)
{
    if (target.title == 0)
        return dvd::JumpToDiscMenu(target.menu);
    if (target.menu > 0)
        return dvd::JumpToTitleMenu(target.title);
    // The note is read by the commands before the title, see GetCommandsBefore. Without one, the
    // title plays from its start.
    if (CanNoteChapter(target.title, target.chapter))
        return dvd::NoteChapterAndGoToChain(target.chapter, FindTitleChain(target.title));
    return dvd::PlayTitle(target.title);
}

DvdCommand DvdNavigation::GetCommandInTitleMenu(int menu, const MenuTarget& target)
{
    Title& own = m_titles[menu - 1];
    if (target.title == 0)
        return dvd::JumpToDiscMenu(target.menu);
    if (target.title == menu)
        return target.menu > 0 ? dvd::GoToChain(std::min(target.menu, own.pages))
                               : dvd::PlayChapter(std::max(target.chapter, 1));
    // Another title's menu is out of reach from here, so the disc's chain for that menu jumps on
    // to it.
    if (target.menu > 0)
        return dvd::JumpToDiscMenu(FindMenuChain(target.title));
    if (!CanNoteChapter(target.title, target.chapter))
        return dvd::JumpToDiscMenu(FindTitleChain(target.title));
    const auto way = std::ranges::find(own.ways_out, target.title);
    // Worked out before the title is added, because adding makes the iterator invalid. A new title
    // gets the next number: with 2 pages and one way out already, it becomes chain 2 + 1 + 1 = 4.
    const int chain = own.pages + int(way - own.ways_out.begin()) + 1;
    if (way == own.ways_out.end())
        own.ways_out.push_back(target.title);
    return dvd::NoteChapterAndGoToChain(target.chapter, chain);
}

// The first chapter needs no note.
bool DvdNavigation::CanNoteChapter(int title, int chapter)
{
    // Two commands for each chapter and one at the end make 2 * 63 + 1 = 127; one more chapter
    // would need 129.
    constexpr size_t kMost = 63; // a chain has room for 128 commands
    std::set<int>& noted = m_titles[title - 1].noted_chapters;
    if (chapter <= 1 || (noted.size() == kMost && !noted.contains(chapter)))
        return false;
    noted.insert(chapter);
    return true;
}

// The order here has to match the numbers that FindTitleChain, FindMenuChain and ways_out have
// given to buttons.
std::vector<ProgramChain> DvdNavigation::GetChains(int menu) const
{
    std::vector<ProgramChain> chains;
    if (menu > 0) {
        if (m_has_menus && m_titles[menu - 1].pages == 0) // the viewer's menu key looks here first
            chains.push_back({.before = {dvd::JumpToDiscMenu(FindHome())}});
        for (const int title : m_titles[menu - 1].ways_out)
            chains.push_back({.before = {dvd::JumpToDiscMenu(FindTitleChain(title))}});
        return chains;
    }
    for (int title = 1; title <= GetCount(); title++)
        chains.push_back({.before = {dvd::PlayTitle(title)}});
    for (int title = 1; title <= GetCount() && m_has_menus; title++) {
        const bool has_menu = m_titles[title - 1].pages > 0;
        // A title without a menu still gets its chain, or the numbers of those behind it would
        // shift.
        chains.push_back({.before = {has_menu ? dvd::JumpToTitleMenu(title) : dvd::PlayTitle(title)}});
    }
    return chains;
}

std::vector<DvdCommand> DvdNavigation::GetCommandsBefore(int title) const
{
    std::vector<DvdCommand> commands;
    for (const int chapter : m_titles[title - 1].noted_chapters) {
        commands.push_back(dvd::SkipUnlessNoted(chapter, int(commands.size()) + 3));
        commands.push_back(dvd::ForgetNoteAndGoToChapter(chapter));
    }
    if (!commands.empty())
        commands.push_back(dvd::kNothing); // so that each line exists to which they skip
    return commands;
}

DvdCommand DvdNavigation::GetCommandAfter(int title) const
{
    if (m_has_menus && (title == GetCount() || m_movie.menu_mode == LMovieManager::MenuMode::Menu))
        return dvd::CallDiscMenu(FindHome());
    if (title < GetCount())
        return dvd::CallDiscMenu(FindTitleChain(title + 1));
    // Reached only after the last title of a disc without menus.
    const std::string looped = LSettings::GetString("Settings", "LoopedDVD");
    return looped.empty() || looped[0] == '0' ? dvd::kStop : dvd::CallDiscMenu(FindTitleChain(1));
}
