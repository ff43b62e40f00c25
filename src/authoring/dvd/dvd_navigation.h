#pragma once

#include "authoring/dvd/program_chain.h"
#include "authoring/movie_manager.h"

#include <set>
#include <vector>

// Knows by which commands the titles of a disc and the pages of its menus lead to each other.
//
// The disc's menu has a chain for each of its pages, then one for each title, which only plays that, and one for the
// menu of each title. All who can't go somewhere by themselves go there through them.
class DvdNavigation {
public:
    DvdNavigation(const LMovieManager& movie, std::vector<int> chapter_counts);

    bool HasMenus() const { return m_has_menus; } // otherwise the pages are left out

    DvdCommand GetFirst() const;

    // For a button in the disc's menu (0) or that of a title.
    DvdCommand GetCommand(int menu, const MenuTarget& target);

    // The chains without a picture that follow the pages, and the commands around a title. To be asked for once all
    // buttons have their commands.
    std::vector<ProgramChain> GetChains(int menu) const;
    std::vector<DvdCommand> GetCommandsBefore(int title) const;
    DvdCommand GetCommandAfter(int title) const;

private:
    struct Title {
        int chapters;
        int pages;
        std::set<int> noted_chapters = {}; // to which buttons of other menus lead
        std::vector<int> ways_out = {};    // titles to whose chapters its own menu leads
    };

    int GetCount() const { return int(m_titles.size()); }
    int FindHome() const; // the chain of the disc's menu with which it begins, and to which all come back
    int FindTitleChain(int title) const { return m_disc_pages + title; }
    int FindMenuChain(int title) const { return m_disc_pages + GetCount() + title; }
    DvdCommand GetCommandInDiscMenu(const MenuTarget& target);
    DvdCommand GetCommandInTitleMenu(int menu, const MenuTarget& target);
    bool CanNoteChapter(int title, int chapter);

    const LMovieManager& m_movie;
    const bool m_has_menus;
    const int m_disc_pages;
    std::vector<Title> m_titles;
};
