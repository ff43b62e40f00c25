#pragma once

#include "authoring/menu_page.h"
#include "authoring/title_item.h"

#include <deque>
#include <string>
#include <vector>

// A title of a video disc: films that play one after the other, and the pages of its own menu. The disc itself is one,
// too, with pages and no films.
struct AuthoringItem {
    std::string name; // for menus; may be empty
    std::vector<TitleItem> items = {};
    std::vector<MenuPage> pages = {};
};

// What a video disc is to hold. Menus are built and previewed with it before there is anything to burn; whoever makes
// the disc gets a copy.
class LMovieManager {
public:
    static constexpr int kMostTitles = 99;

    enum class MenuMode { // the type of a template, which says what follows the end of a title; see ReadMenuMode
        NotChosen,        // like None
        None,             // the next title; no menu
        NextTitle,        // the next title, after the last the menu: one menu for all of them
        Menu,             // the menu: it has a button for each title, so many a page
    };

    AuthoringItem& GetDiscTitleSet() { return m_disc; }
    const AuthoringItem& GetDiscTitleSet() const { return m_disc; }

    // From 1 to 99, other numbers count as 1. Titles that are missing are made, up to this one.
    AuthoringItem& GetTitleSet(int number);
    const std::deque<AuthoringItem>& GetTitles() const { return m_titles; }
    void ClearTitles() { m_titles.clear(); }

    VideoOutputSettings LoadSettings() const; // how the films are encoded

    // Otherwise pages are left out: a template without a menu may have some, to look at.
    bool WantsMenus() const { return menu_mode == MenuMode::NextTitle || menu_mode == MenuMode::Menu; }

    bool is_blu_ray = false;
    MenuMode menu_mode = MenuMode::NotChosen;
    std::string volume_label;
    std::string settings_section = VideoOutputSettings::kSection;

private:
    AuthoringItem m_disc;
    std::deque<AuthoringItem> m_titles;
};
