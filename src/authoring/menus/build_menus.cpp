/*
 * Turns the "menu" elements of a loaded template into menu pages of the disc and its titles.
 * BuildMenus empties the old pages and hands the elements one by one to a MenuBuilder, whose
 * AddMenu lays out what the pages have in common, measures a row to learn how many titles fit, and
 * then fills a copy for each page. PageScale converts the template's positions to the disc's. The
 * height reached so far is handed on in m_cursor_y, so items must be read in the order in which
 * they stand below each other.
 */
#include "authoring/menus/disc_menu_template.h"

#include "authoring/menus/menu_page_size.h"
#include "authoring/menus/template_values.h"
#include "foundation/files/paths.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>

namespace {

constexpr int kTemplateHeight = 480;
constexpr double kWide = 1.333333; // from 4:3 to 16:9
constexpr const char* kFontName = "Arial";

bool IsWord(std::string_view text, std::string_view word)
{
    return LCompareNoCase(text, word) == 0;
}

// From the template's page to the disc's. On a wide page everything keeps its shape, and its middle its place.
class PageScale {
public:
    // Pages broader than 3:2 count as wide: 1920 x 1080 does (3840 > 3240), 720 x 480 doesn't
    // (1440 against 1440).
    explicit PageScale(LImageSize page)
        : m_factor(double(page.height) / kTemplateHeight), m_is_wide(page.width * 2 > page.height * 3)
    {
    }

    int Length(int length) const { return int(length * m_factor); }
    // Lengths follow the height alone, so on a wide page an item moves right by half of the width
    // that it doesn't gain. On 1920 x 1080 the factor is 2.25: x 100 and width 200 give 133 + (266
    // - 200) / 2 = 166, which becomes 373. With its width of 450 the middle is at 598, close to
    // the 600 that corresponds to 200 of 640.
    int LeftEdge(int x, int width) const
    {
        return Length(m_is_wide ? int(x * kWide) + (int(width * kWide) - width) / 2 : x);
    }

private:
    double m_factor;
    bool m_is_wide;
};

class MenuBuilder {
public:
    MenuBuilder(DiscMenuTemplate& menu_template, LMovieManager& movie)
        : m_template(menu_template), m_movie(movie), m_size(GetMenuPageSize(movie)), m_scale(m_size)
    {
    }

    // False when the background can't be loaded.
    bool AddMenu(const LXmlNode& menu, std::string& missing_file);

private:
    struct Row { // how much a title takes of a page
        // Counted from the top of the page. It includes the place where the first row begins, so
        // it doesn't tell the height of a row.
        int first_bottom;
        int height;
        int buttons;
    };

    bool SetBackground(const LXmlNode& menu, MenuPage& page, std::string& missing_file);
    void ReadItem(const LXmlNode& element, MenuItem& item, const std::string& default_label, bool has_own_y);
    void ReadLabel(const LXmlNode& label, MenuItem& item, const std::string& default_label);
    MenuTarget ReadTarget(const LXmlNode& command, int title) const;
    void AddButtons(const LXmlNode& element, MenuPage& page, int title, const std::string& default_label, bool first);
    void AddRow(const LXmlNode& row, MenuPage& page, int title, bool first);
    Row MeasureRow(const LXmlNode& row, MenuPage page);
    int FindTitlesPerPage(const LXmlNode& menu, const MenuPage& page);
    void AddPageButtons(MenuPage& page, int y, int title, int number, bool has_previous, bool has_next);

    int GetTitleCount() const { return int(m_movie.GetTitles().size()); }
    int GetPageButtonHeight() const { return m_movie.is_blu_ray ? 100 : 50; }
    size_t GetMostButtons() const { return m_movie.is_blu_ray ? 255 : MenuPage::kMostDvdButtons; }

    DiscMenuTemplate& m_template;
    LMovieManager& m_movie;
    // Must stay declared before m_scale, which is built from it: members are initialised in the
    // order of their declaration.
    const LImageSize m_size;
    const PageScale m_scale;
    int m_cursor_y = 0;                           // where the next item begins that doesn't say it
    LGuiFont m_label_font = MenuItem::MakeFont(); // of the last label
    std::string m_label_color;
};

bool MenuBuilder::SetBackground(const LXmlNode& menu, MenuPage& page, std::string& missing_file)
{
    const LXmlNode* const background = menu.FindChild("background");
    // A menu may do without one. The page then keeps a null picture, which DrawMenuBackground
    // paints as black.
    if (!background)
        return true;
    const std::string file = background->GetAttribute("file");
    page.fit = ReadFit(background->GetAttribute("aspectratiomode", "stretch"));
    page.background = m_template.LoadPicture(m_template.FindFile(file));
    if (!page.background)
        missing_file = LMakeAbsolutePath(m_template.folder, file); // which the person knows, not our copy of it
    return page.background != nullptr;
}

void MenuBuilder::ReadLabel(const LXmlNode& label, MenuItem& item, const std::string& default_label)
{
    const std::string text = TrimSpaces(label.GetText());
    item.label = LCutUTF8(text.empty() ? default_label : text, MenuItem::kLongestLabel);
    item.align = ReadAlign(label.GetAttribute("align"));
    if (const std::string file = label.GetAttribute("fontfile"); !file.empty())
        item.font.LoadFromFile(m_template.FindFile(file));
    const std::string family = label.GetAttribute("fontname");
    item.font.SetFamily(family.empty() ? kFontName : family);
    if (IsWord(label.GetAttribute("bold"), "true"))
        item.font.SetBold(true);
    if (IsWord(label.GetAttribute("italic"), "true"))
        item.font.SetItalic(true);
    if (IsWord(label.GetAttribute("underline"), "true"))
        item.font.SetUnderline(true);
    item.font.SetHeight(m_scale.Length(ReadTemplateNumber(label.GetAttribute("fontsize", "32"))));
    // The page buttons have no label in the template, so AddPageButtons borrows the font family
    // and colour of the label read last.
    m_label_font = item.font;
    m_label_color = label.GetAttribute("fontcolor");
    if (!m_label_color.empty())
        item.color = ReadTemplateColor(m_label_color);
}

void MenuBuilder::ReadItem(const LXmlNode& element, MenuItem& item, const std::string& default_label, bool has_own_y)
{
    constexpr int kExtraHeight = 10;
    constexpr int kHeight = 50;
    constexpr int kTop = 2;
    // A missing child gives no value rather than 0, since 0 is a position that a template may ask
    // for.
    const auto read = [&](const char* name) -> std::optional<int> {
        const LXmlNode* const child = element.FindChild(name);
        return child ? std::optional(ReadTemplateNumber(child->GetText())) : std::nullopt;
    };
    const LXmlNode* const image = element.FindChild("image");
    if (const std::string file = image ? image->GetAttribute("file") : ""; !file.empty())
        item.image = m_template.LoadPicture(m_template.FindFile(file));
    if (const LXmlNode* const label = element.FindChild("label"))
        ReadLabel(*label, item, default_label);

    const std::optional<int> x = read("xpos"), y = read("ypos"), width = read("width"), height = read("height");
    // Without a width there is no middle to keep, so x is only scaled and the item reaches to the
    // right edge of the page. The width below depends on item.x, which therefore comes first.
    if (x)
        item.x = width ? m_scale.LeftEdge(*x, *width) : m_scale.Length(*x);
    item.width = std::max(width ? m_scale.Length(*width) : m_size.width - item.x, 1);
    // Where has_own_y is false, ypos is ignored and the item follows the one before.
    item.y = std::max(y && has_own_y ? m_scale.Length(*y) : m_cursor_y, kTop);
    // On 1080 lines a height of 40 gives (40 + 10) * 2.25 = 112, as much as no height at all.
    item.height = std::max(m_scale.Length(height ? *height + kExtraHeight : kHeight), 1);
}

// Titles that aren't named are those of the row.
MenuTarget MenuBuilder::ReadTarget(const LXmlNode& command, int title) const
{
    // Buttons outside a row come with title 0, and mean title 1 unless they name another.
    const std::string name = command.GetAttribute("title", std::to_string(std::max(title, 1)));
    const int number = ReadTemplateNumber(name);
    if (IsWord(TrimSpaces(command.GetText()), "play"))
        return {.title = number, .chapter = ReadTemplateNumber(command.GetAttribute("chapter", "1"))};
    // Title 0 stands for the disc's own menus, as owner 0 does in AddMenu.
    return {.title = IsWord(name, "root") ? 0 : number, .menu = ReadTemplateNumber(command.GetAttribute("menu"))};
}

// One below the other. The first one may say where they begin, and is lit unless others want to be.
void MenuBuilder::AddButtons(
    const LXmlNode& element, MenuPage& page, int title, const std::string& default_label, bool first)
{
    // Having the attribute is enough; its value isn't read.
    const auto wants_light = [](const LXmlNode& button) { return button.HasAttribute("selected"); };
    bool has_light = false;
    // This needs a pass of its own, because whether the first button is lit depends on those after
    // it.
    for (LXmlChildIterator node(element, "button"); node; ++node)
        has_light |= wants_light(*node);
    // Buttons beyond the limit of the disc's format are left out without an error.
    for (LXmlChildIterator node(element, "button"); node && page.buttons.size() < GetMostButtons(); ++node) {
        MenuButton button;
        // Only the first may follow its ypos. The others begin at m_cursor_y, where the one before
        // has ended.
        ReadItem(*node, button, default_label, first);
        if (const LXmlNode* const command = node->FindChild("command"))
            button.target = ReadTarget(*command, title);
        button.selected = has_light ? wants_light(*node) : first;
        m_cursor_y = button.y + button.height;
        page.AddButton(std::move(button));
        first = false;
    }
}

// Rows stand evenly below each other. Blu-ray players put them there themselves, and know no other places: see
// titlepos.txt in bluray/menu_files.cpp.
void MenuBuilder::AddRow(const LXmlNode& row, MenuPage& page, int title, bool first)
{
    // Buttons of a title without a name show the volume label; its texts get the empty name as
    // their default.
    const std::string& name = m_movie.GetTitleSet(title).name;
    const size_t first_button = page.buttons.size();
    int top = m_cursor_y;
    AddButtons(row, page, title, name.empty() ? m_movie.volume_label : name, first);
    // The first button may have followed its own ypos, so the top of the row is known only now.
    if (page.buttons.size() > first_button)
        top = page.buttons[first_button].y;
    int bottom = m_cursor_y;
    for (LXmlChildIterator text(row, "text"); text; ++text) {
        // Texts stand beside the buttons: each starts from the top of the row again, not below the
        // text before it.
        m_cursor_y = top;
        MenuItem& item = page.texts.emplace_back();
        ReadItem(*text, item, name, true);
        bottom = std::max(bottom, top + item.height);
    }
    // The next row begins below whatever reaches lower, the buttons or the tallest text.
    m_cursor_y = bottom;
}

// Lays out two rows for title 1, which must exist, on a copy of the page that is then thrown away.
// The second row is needed because the first may begin at its own ypos: with ypos 100 and height
// 40 on 480 lines, the first ends at 150 and the second at 200, so a row takes 50. m_cursor_y is
// put back for the real rows.
MenuBuilder::Row MenuBuilder::MeasureRow(const LXmlNode& row, MenuPage page)
{
    const int top = m_cursor_y;
    const size_t buttons = page.buttons.size();
    AddRow(row, page, 1, true);
    const int first_bottom = m_cursor_y;
    const int first_buttons = int(page.buttons.size() - buttons);
    AddRow(row, page, 1, false);
    const int height = m_cursor_y - first_bottom;
    m_cursor_y = top;
    return {first_bottom, height, first_buttons};
}

// As many as the template wants, or as there is room for.
int MenuBuilder::FindTitlesPerPage(const LXmlNode& menu, const MenuPage& page)
{
    const bool is_list = m_template.type == LMovieManager::MenuMode::Menu;
    const int wanted = is_list ? ReadTemplateNumber(menu.GetAttribute("maxitems", "5")) : LMovieManager::kMostTitles;
    const LXmlNode* const row_node = menu.FindChild("title");
    // Without titles there would be no title 1 to measure.
    if (!row_node || GetTitleCount() == 0)
        return wanted;
    const Row row = MeasureRow(*row_node, page);
    // The first row counts as 1, and the others share the space below it. When it ends at 150 and
    // rows take 50, 480 lines have room for 1 + 330 / 50 = 7, or for 1 + 280 / 50 = 6 if 50 are
    // kept free for page buttons. The limit on buttons may lower this further.
    const auto find_room = [&](int page_button_height, int page_buttons) {
        int room = wanted;
        if (row.height > 0)
            room = std::min(room, 1 + (m_size.height - page_button_height - row.first_bottom) / row.height);
        if (row.buttons > 0)
            room = std::min(room, (int(GetMostButtons() - page.buttons.size()) - page_buttons) / row.buttons);
        // At least one, even if nothing fits, because AddMenu divides by it.
        return std::max(room, 1);
    };
    const int room = find_room(0, 0);
    // Space for "Next" and "Previous" is given up only if one page can't hold all titles. With the
    // numbers above, 7 titles stay on one page, while 8 are split into 6 and 2.
    return room >= GetTitleCount() ? room : find_room(GetPageButtonHeight(), 2);
}

// The arrow keys go from the last title to the next page, and to and fro between the two.
void MenuBuilder::AddPageButtons(MenuPage& page, int y, int title, int number, bool has_previous, bool has_next)
{
    if (!has_previous && !has_next)
        return;
    const int height = GetPageButtonHeight();
    LGuiFont font;
    font.Create(height, {.weight = 400}, m_label_font.GetFamilyName());
    // Measured at the full height of the button but drawn at 64 or 32, so the box is wider than
    // its label. Both buttons get the width of the longer word.
    const int width = std::max(font.MeasureText("Next").width, font.MeasureText("Previous").width);
    font.SetHeight(m_movie.is_blu_ray ? 64 : 32);
    const auto add = [&](const char* label, int middle, MenuButton::PageLink link, int target) {
        MenuButton button;
        button.x = middle - width / 2;
        button.y = y;
        button.width = width;
        button.height = height;
        button.label = label;
        button.font = font;
        button.color = ReadTemplateColor(m_label_color);
        // Both lead to pages of the same owner, whose numbers count from 1.
        button.target = {.title = title, .menu = target};
        button.page_link = link;
        page.AddButton(std::move(button));
    };
    if (has_next)
        add("Next", m_size.width * 3 / 4, MenuButton::kNextPage, number + 1);
    if (has_previous)
        add("Previous", m_size.width / 4, MenuButton::kPreviousPage, number - 1);
    if (has_next && has_previous) {
        // left and right hold button numbers that count from 1, one more than the index. With 7
        // buttons, "Next" is buttons[5] and gets 7 as its left neighbour, and "Previous" is
        // buttons[6] and gets 6 as its right one.
        const int last = int(page.buttons.size());
        page.buttons[last - 2].left = last;
        page.buttons[last - 1].right = last - 1;
    }
}

bool MenuBuilder::AddMenu(const LXmlNode& menu, std::string& missing_file)
{
    const std::string owner_name = menu.GetAttribute("title", "root");
    const int owner = IsWord(owner_name, "root") ? 0 : ReadTemplateNumber(owner_name);
    if (!IsWord(owner_name, "root") && (owner < 1 || owner > GetTitleCount()))
        return true; // of a title that this disc lacks

    MenuPage common; // to all pages
    if (!SetBackground(menu, common, missing_file))
        return false;
    m_cursor_y = 0;
    for (LXmlChildIterator text(menu, "text"); text; ++text) {
        MenuItem& item = common.texts.emplace_back();
        ReadItem(*text, item, "", true);
        m_cursor_y = item.y + item.height;
    }
    // Taken before any row adds its own, so these are just the texts that are the same on all
    // pages of the menu.
    common.background_texts = common.texts;
    AddButtons(menu, common, 0, "", true);

    const int rows_y = m_cursor_y;
    int page_buttons_y = 0; // below the first page, which is full
    const LXmlNode* const row = menu.FindChild("title");
    const int per_page = FindTitlesPerPage(menu, common);
    // Rounded up: 8 titles at 6 a page give 7 / 6 + 1 = 2. With no titles at 5 a page, -1 / 5 is
    // 0, which still leaves one page.
    const int page_count = row ? (GetTitleCount() - 1) / per_page + 1 : 1;
    // It may hold pages of an earlier menu with the same owner. New ones go behind them, which is
    // why the page number below is taken from the size and not from i.
    std::vector<MenuPage>& pages = (owner == 0 ? m_movie.GetDiscTitleSet() : m_movie.GetTitleSet(owner)).pages;
    for (int i = 0; i < page_count; i++) {
        // This reference lasts only until the next emplace_back, which may move the pages.
        MenuPage& page = pages.emplace_back(common);
        m_cursor_y = rows_y;
        const int first = i * per_page + 1;
        for (int title = first; row && title <= std::min(first + per_page - 1, GetTitleCount()); title++)
            AddRow(*row, page, title, title == first);
        // A last page with fewer titles keeps its page buttons as low as the full ones, so they
        // don't jump when the person turns pages.
        page_buttons_y = std::max(page_buttons_y, m_cursor_y);
        AddPageButtons(page, page_buttons_y, owner, int(pages.size()), i > 0, i + 1 < page_count);
    }
    return true;
}

} // namespace

// Needs a template that has been loaded, since GetRoot takes its "template" element for granted.
// One builder serves all menus, so the label font and colour of one carry over to a later one that
// has no labels.
bool DiscMenuTemplate::BuildMenus(LMovieManager& movie, std::string& missing_file)
{
    // AddMenu only appends, so without this a second build would add the menus again.
    movie.GetDiscTitleSet().pages.clear();
    for (int title = 1; title <= int(movie.GetTitles().size()); title++)
        movie.GetTitleSet(title).pages.clear();
    MenuBuilder builder(*this, movie);
    for (LXmlChildIterator menu(GetRoot(), "menu"); menu; ++menu)
        if (!builder.AddMenu(*menu, missing_file))
            return false;
    return true;
}
