#pragma once

#include "authoring/menus/disc_menu_template.h"
#include "foundation/person.h"

#include <memory>
#include <string>
#include <vector>

// What a person does to the menu of a disc before it is saved: the templates, of which one is chosen, their changes,
// and the pages that they make. Nothing is written until Save.
class MenuEditor {
public:
    enum Text { kTitle, kSubtitle };
    static constexpr const char* kCurrentName = "Current"; // of the template that was saved last

    explicit MenuEditor(LMovieManager movie) : m_movie(std::move(movie)) { LoadTemplates(); }

    // Afresh from the disk, without the changes. None is chosen then.
    void LoadTemplates();
    const std::vector<std::unique_ptr<DiscMenuTemplate>>& GetTemplates() const { return m_templates; }

    void Choose(DiscMenuTemplate* menu_template); // shows its first page; null: none
    DiscMenuTemplate* GetChosen() const { return m_chosen; }
    bool IsEditable() const { return m_chosen && m_chosen->type != LMovieManager::MenuMode::None; }

    // Changes of the chosen template.
    bool HasText(Text text) const { return FindLabel(text) != nullptr; }
    std::string GetText(Text text) const;
    void SetText(Text text, const std::string& value);
    void SetAlign(MenuItem::Align align); // of both texts
    void SetFit(MenuPage::Fit fit);
    std::string GetBackground() const; // the path of the first page's
    void SetBackground(const std::string& path, std::shared_ptr<const LImageBuffer> picture);

    // Cuts off what has no room on the page; true when something was.
    bool ShortenToFit(Text text, std::string& value);

    // The pages, as they will be on the disc. False when their background can't be read.
    bool BuildPages();
    const std::string& GetMissingFile() const { return m_missing_file; } // then its path
    int CountPages() const { return int(FindPages().size()); }
    void ShowNextPage(int step) { m_page = std::clamp(m_page + step, 0, std::max(CountPages() - 1, 0)); }
    const MenuPage* GetPage() const; // null when there are none
    bool DrawPage(LImageBuffer& picture);

    LTaskResult Save(LPerson& person); // makes it that of the compilation

private:
    std::vector<const MenuPage*> FindPages() const; // the disc's, then those of its titles
    LXmlNode* FindLabel(Text text) const;

    LMovieManager m_movie;
    std::vector<std::unique_ptr<DiscMenuTemplate>> m_templates;
    DiscMenuTemplate* m_chosen = nullptr;
    int m_page = 0;
    std::string m_missing_file;

    // The background of the last picture: letters that are typed don't change it.
    std::shared_ptr<const LImageBuffer> m_drawn_picture;
    MenuPage::Fit m_drawn_fit = MenuPage::kUnscaled;
    LImageBuffer m_drawn;
};
