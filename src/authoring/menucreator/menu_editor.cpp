/*
 * Holds the templates as XML trees and turns the chosen one into pages. Changes are written into
 * its tree; BuildPages then makes the pages from it inside m_movie, where FindPages, GetPage and
 * DrawPage look for them. A change therefore shows only after another BuildPages. Save works on a
 * copy of the tree and passes it to a task that writes it.
 */
#include "authoring/menucreator/menu_editor.h"

#include "authoring/current_template.h"
#include "authoring/menus/draw_menu_page.h"
#include "authoring/menus/menu_page_size.h"
#include "authoring/menus/template_values.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/paths.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"

#include <filesystem>
#include <map>

// By the names of their folders. A downloaded one takes the place of a shipped one.
static std::vector<std::string> FindTemplateFolders()
{
    std::map<std::string, std::string> found;
    // The person's folder comes first and try_emplace keeps the first entry of a name, so a
    // shipped template of that name is passed over.
    for (const std::string& folder : {LGetUserTemplatesFolder(), LGetShippedTemplatesFolder()}) {
        // A folder that can't be opened yields no entries instead of an exception.
        std::error_code error;
        for (const auto& entry : std::filesystem::directory_iterator(folder, error))
            if (const std::string name = entry.path().filename(); entry.is_directory(error) && name[0] != '.')
                found.try_emplace(name, entry.path());
    }
    // The saved template leads the list, ahead of the others in the order of their names;
    // LoadOwnPicture counts on that. If it can't be loaded, LoadTemplates leaves it out.
    std::vector<std::string> folders = {LGetCurrentTemplateFolder()};
    for (const auto& [name, folder] : found)
        folders.push_back(folder);
    return folders;
}

void MenuEditor::LoadTemplates()
{
    // It points into one of the templates that are about to be destroyed. Other pointers to them,
    // such as those in the chooser's grid, must be renewed by the caller.
    m_chosen = nullptr;
    m_templates.clear();
    for (const std::string& folder : FindTemplateFolders()) {
        auto menu_template = std::make_unique<DiscMenuTemplate>();
        if (menu_template->Load(folder))
            m_templates.push_back(std::move(menu_template));
    }
}

void MenuEditor::Choose(DiscMenuTemplate* menu_template)
{
    m_chosen = menu_template;
    m_page = 0;
}

// The place decides: the first "text" of a menu is the title, the second the subtitle. Null when
// the menu has no such text or it has no label.
static LXmlNode* FindLabelIn(const LXmlNode& menu, MenuEditor::Text text)
{
    LXmlChildIterator node(menu, "text");
    if (node && text == MenuEditor::kSubtitle)
        ++node;
    return node ? node->FindChild("label") : nullptr;
}

// Looks in the first menu alone, which stands for the template when its texts are read.
LXmlNode* MenuEditor::FindLabel(Text text) const
{
    const LXmlNode* const menu = m_chosen ? m_chosen->GetRoot().FindChild("menu") : nullptr;
    return menu ? FindLabelIn(*menu, text) : nullptr;
}

std::string MenuEditor::GetText(Text text) const
{
    const LXmlNode* const label = FindLabel(text);
    return label ? TrimSpaces(label->GetText()) : "";
}

void MenuEditor::SetText(Text text, const std::string& value)
{
    if (!m_chosen)
        return;
    // The same words go into each menu of the template that has this text.
    for (LXmlChildIterator menu(m_chosen->GetRoot(), "menu"); menu; ++menu)
        if (LXmlNode* const label = FindLabelIn(*menu, text))
            label->SetText(value);
}

void MenuEditor::SetAlign(MenuItem::Align align)
{
    for (const Text text : {kTitle, kSubtitle})
        if (LXmlNode* const label = FindLabel(text))
            label->SetAttribute("align", GetAlignWord(align));
}

static void SetOfBackgrounds(const LXmlNode& root, const char* attribute, const std::string& value)
{
    for (LXmlChildIterator menu(root, "menu"); menu; ++menu)
        if (LXmlNode* const background = menu->FindChild("background"))
            background->SetAttribute(attribute, value);
}

void MenuEditor::SetFit(MenuPage::Fit fit)
{
    if (m_chosen)
        SetOfBackgrounds(m_chosen->GetRoot(), "aspectratiomode", GetFitWord(fit));
}

std::string MenuEditor::GetBackground() const
{
    const LXmlNode* const menu = m_chosen ? m_chosen->GetRoot().FindChild("menu") : nullptr;
    const LXmlNode* const background = menu ? menu->FindChild("background") : nullptr;
    return background ? m_chosen->FindFile(background->GetAttribute("file")) : "";
}

void MenuEditor::SetBackground(const std::string& path, std::shared_ptr<const LImageBuffer> picture)
{
    if (!m_chosen)
        return;
    // Must come before the new path is set, as GetBackground still gives the old one. It also
    // precedes SetPicture, so choosing the same file again doesn't drop the new picture.
    m_chosen->ForgetPicture(GetBackground()); // a photo takes hundreds of megabytes
    m_chosen->SetPicture(path, std::move(picture));
    // Save passes it on to the task that writes the template.
    m_chosen->new_picture = path;
    SetOfBackgrounds(m_chosen->GetRoot(), "file", path);
}

// Measures with the font and width of the item on the first page, so the pages must have been
// built for the chosen template. Without such an item the value stays as it is.
bool MenuEditor::ShortenToFit(Text text, std::string& value)
{
    const std::vector<const MenuPage*> pages = FindPages();
    if (!IsEditable() || pages.empty() || pages[0]->texts.size() <= size_t(text))
        return false;
    const MenuItem& item = pages[0]->texts[text];
    const size_t length = value.size();
    // A text of 300 bytes is down to 259 at most before the first measurement.
    value = LCutUTF8(value, MenuItem::kLongestLabel); // to measure a whole document letter by letter takes minutes
    while (!value.empty() && item.font.MeasureText(value).width > item.width)
        value = LCutUTF8(value, value.size() - 1);
    return value.size() < length;
}

// With no template chosen it fails and leaves m_missing_file as it was.
bool MenuEditor::BuildPages()
{
    return m_chosen && m_chosen->BuildMenus(m_movie, m_missing_file);
}

// The pointers lead into m_movie, so they are to be used before the next BuildPages and not kept.
std::vector<const MenuPage*> MenuEditor::FindPages() const
{
    std::vector<const MenuPage*> found;
    for (const MenuPage& page : m_movie.GetDiscTitleSet().pages)
        found.push_back(&page);
    for (const AuthoringItem& title : m_movie.GetTitles())
        for (const MenuPage& page : title.pages)
            found.push_back(&page);
    return found;
}

const MenuPage* MenuEditor::GetPage() const
{
    const std::vector<const MenuPage*> pages = FindPages();
    // After a rebuild with fewer pages m_page may lie past the end, which gives null.
    return size_t(m_page) < pages.size() ? pages[m_page] : nullptr;
}

bool MenuEditor::DrawPage(LImageBuffer& picture)
{
    const MenuPage* const page = GetPage();
    if (!page)
        return false;
    // The old picture is held as well as compared, so a new one can't turn up at its address and
    // be taken for it.
    if (!m_drawn.IsValid() || m_drawn_picture != page->background || m_drawn_fit != page->fit) {
        const LImageSize size = GetMenuPageSize(m_movie);
        DrawMenuBackground(*page, size.width, size.height, m_drawn);
        m_drawn_picture = page->background;
        m_drawn_fit = page->fit;
    }
    // The items are drawn on a copy, which leaves m_drawn without them for the next call.
    if (!picture.CopyFrom(m_drawn))
        return false;
    DrawMenuItems(*page, picture);
    return true;
}

LTaskResult MenuEditor::Save(LPerson& person)
{
    if (!m_chosen)
        return LTaskResult::Failed;
    LXmlNode saved = m_chosen->GetRoot();
    // Remembers the folder the template came from. One that already names its base folder keeps
    // it.
    if (!saved.FindChild("BaseFolder"))
        saved.AddChild("BaseFolder").SetText(m_chosen->folder);
    saved.FindChild("name")->SetText(kCurrentName);
    // The task owns copies of the tree, the folder and the path, so later changes in the editor
    // don't reach it.
    return LRunOrLeave(person, "Save Menu",
        [saved, folder = m_chosen->folder, picture = m_chosen->new_picture](
            LTaskProgress& progress) { return LSaveCurrentTemplate(progress, saved, folder, picture); });
}
