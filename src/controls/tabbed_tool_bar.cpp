/*
 * Paints a tool bar with a row of tabs, small extra items at the right end of that row, and the
 * buttons of the chosen tab below. Arrange builds the whole list of items with their rectangles
 * and hands it over with SetItems; a new size, another tab or a change of the extra items runs it
 * again. Enabling and checking go through sets of commands, from which Mark updates the items in
 * place. Paint only reads the items, the separators and the fonts that Arrange has left.
 */
#include "controls/tabbed_tool_bar.h"

#include "controls/bar_colors.h"
#include "foundation/texts/text_utilities.h"
#include "painting/paint_context.h"
#include "windows/paint_control_view.h"
#include "windows/screens.h"
#include "windows/window.h"

#include <algorithm>
#include <utility>

using platform::AccessibleContent;
using platform::AccessibleItem;

namespace {

constexpr int32_t kToolBar = 9598;

// The menu commands that take the extra items away and bring them back.
constexpr int32_t kHideExtraItems = 9301;
constexpr int32_t kShowExtraItems = 9302;

constexpr int32_t kPictureSize = 32; // all of these in points
constexpr int32_t kExtraPictureSize = 16;
constexpr int32_t kMargin = 6;
constexpr int32_t kTabRowHeight = 29;
constexpr int32_t kTabPadding = 14;
constexpr int32_t kButtonPadding = 7;
constexpr int32_t kLeastButtonWidth = 54;
constexpr int32_t kButtonHeight = 62;
constexpr int32_t kSeparatorWidth = 11;
// 29 for the tabs, 62 for the buttons and 4 above and below these make 99 points.
constexpr int32_t kHeight = kTabRowHeight + kButtonHeight + 2 * 4;
constexpr int32_t kRadius = 5;

// Of the system's font.
constexpr double kFontSize = 0.92;
constexpr double kLeastFontSize = 0.6;

// Rectangles hold edges, not sizes: Box(6, 3, 80, 26) gives {6, 3, 86, 29}.
LRectangle Box(int32_t x, int32_t y, int32_t width, int32_t height)
{
    return {x, y, x + width, y + height};
}

} // namespace

void LTabbedToolBar::Create(LWindow& owner, std::span<const LToolBarTab> tabs, LAcceleratorTable shortcuts)
{
    m_tabs = tabs;
    m_shortcuts = shortcuts;
    // Tabs are numbered from 1, here and in SelectTab. These members are set before Attach because
    // Arrange reads them once there is a window.
    m_tab = 1;
    owner.CreatePaintControl(kToolBar);
    Attach(&owner, kToolBar);
}

// Returns where the next thing below may start; without a window the bar takes no room.
int32_t LTabbedToolBar::Layout(int32_t top, int32_t width)
{
    if (!Window())
        return top;
    const int32_t height = Points(kHeight);
    Window()->SetItemRect(kToolBar, 0, top, width, height);
    return top + height;
}

void LTabbedToolBar::OnSize()
{
    Arrange();
}

void LTabbedToolBar::OnBackingScaleChanged(double)
{
    // An empty font makes the next Arrange create one for the new scale.
    m_font = {};
}

LItemBar::Item LTabbedToolBar::MakeItem(const LToolBarItem& from) const
{
    Item item;
    const bool is_radio = from.style == LToolBarItem::Style::Radio;
    item.kind = is_radio ? AccessibleItem::Kind::RadioButton : AccessibleItem::Kind::Button;
    item.command = from.command;
    item.text = TrimSpaces(from.text);
    // The tip must not be null, as its first character is read; when it is empty, the text takes
    // its place.
    item.tip = LTipWithShortcut(*from.tip ? from.tip : item.text, from.command, m_shortcuts);
    item.images.LoadResource(from.image);
    // The states come from the sets, so they outlast a change of tab, which makes the items anew.
    item.enabled = !m_disabled.contains(from.command);
    item.checked = m_checked.contains(from.command);
    return item;
}

int32_t LTabbedToolBar::WidthOf(const LToolBarItem& item) const
{
    if (item.style == LToolBarItem::Style::Separator)
        return Points(kSeparatorWidth);
    // Measures the trimmed text in the font that PaintButton gets, so both have to change
    // together. At scale 1 a text 50 wide gives a button of 64, while one 30 wide would need 44
    // and gets the least width, 54.
    const int32_t text_width = m_button_font.MeasureText(TrimSpaces(item.text)).width;
    return std::max(text_width + 2 * Points(kButtonPadding), Points(kLeastButtonWidth));
}

// Smaller letters where the buttons would end beyond the edge otherwise, as on a small screen with a large scale.
void LTabbedToolBar::ChooseButtonFont(std::span<const LToolBarItem> buttons)
{
    m_button_font = m_font;
    const int32_t room = Size().width - 2 * Points(kMargin);
    // WidthOf measures with m_button_font, so each call judges the size tried last.
    const auto is_too_wide = [&] {
        int32_t width = 0;
        for (const LToolBarItem& button : buttons)
            width += WidthOf(button);
        return width > room;
    };
    // The first round only repeats the size of m_font; the next ones try 0.88, 0.84 and so on. It
    // ends near the least size even if the buttons are still too wide, as separators and the least
    // button width do not shrink with the letters.
    for (double size = kFontSize; size > kLeastFontSize && is_too_wide(); size -= 0.04)
        m_button_font.CreateScaled(LGetViewBackingScale(View()), {}, {}, size);
}

// Puts the tabs, the buttons of the chosen one and the extra items in their places.
void LTabbedToolBar::Arrange()
{
    if (!Window())
        return;
    if (m_font.IsEmpty())
        m_font.CreateScaled(LGetViewBackingScale(View()), {}, {}, kFontSize);
    std::vector<Item> items;
    m_separators.clear();

    int32_t x = Points(kMargin);
    for (const LToolBarTab& tab : m_tabs) {
        Item item;
        item.kind = AccessibleItem::Kind::Tab;
        item.command = tab.command;
        item.text = tab.title;
        // The position in m_tabs comes from the address, so the loop variable must stay a
        // reference. The tab at index 1 has number 2.
        item.checked = m_tab == int32_t(&tab - m_tabs.data()) + 1;
        const int32_t width = m_font.MeasureText(item.text).width + 2 * Points(kTabPadding);
        // Reaches the lower edge of the row, so that the chosen tab can join the area of the
        // buttons.
        item.rect = Box(x, Points(3), width, Points(kTabRowHeight) - Points(3));
        x += width;
        items.push_back(std::move(item));
    }

    // The extra items run from the right edge to the left, so the first one stands outermost.
    x = Size().width - Points(kMargin);
    for (const LToolBarItem& extra : m_extra_items) {
        const int32_t size = Points(kExtraPictureSize + 6);
        x -= size;
        // Hidden items are left out of the list altogether, not just out of the painting.
        if (m_shows_extra_items) {
            items.push_back(MakeItem(extra));
            items.back().rect = Box(x, (Points(kTabRowHeight) - size) / 2, size, size);
        }
    }

    x = Points(kMargin);
    // ChosenTab is asked only when there are tabs.
    const std::span<const LToolBarItem> buttons = m_tabs.empty() ? std::span<const LToolBarItem>() : ChosenTab().items;
    // Has to come before the loop, whose calls of WidthOf depend on the font chosen here.
    ChooseButtonFont(buttons);
    for (const LToolBarItem& button : buttons) {
        const int32_t width = WidthOf(button);
        if (button.style == LToolBarItem::Style::Separator) {
            // A separator is no item and cannot be pressed; only its middle is kept for Paint. One
            // 11 wide at 100 gets its line at 105.
            m_separators.push_back(x + width / 2);
            x += width;
            continue;
        }
        Item item = MakeItem(button);
        item.rect = Box(x, Points(kTabRowHeight + 4), width, Points(kButtonHeight));
        x += width;
        items.push_back(std::move(item));
    }
    // A separator parts two groups; there is nothing behind the last one.
    if (!buttons.empty() && buttons.back().style == LToolBarItem::Style::Separator)
        m_separators.pop_back();
    SetItems(std::move(items));
}

void LTabbedToolBar::SelectTab(int32_t tab)
{
    // Choosing a tab here sends no command; OnItemPressed does that for a press.
    if (tab < 1 || size_t(tab) > m_tabs.size() || tab == m_tab)
        return;
    m_tab = tab;
    Arrange();
}

// The set passed has to be m_disabled or m_checked, as the items are updated from these two. A
// command that no item shows at the moment is still noted, and MakeItem applies it when its tab is
// chosen. No new arrangement is needed, since neither state changes a width.
void LTabbedToolBar::Mark(std::set<int32_t>& commands, int32_t command, bool marked)
{
    if (marked == commands.contains(command))
        return;
    // The casts give both branches one type, as insert and erase return different ones.
    marked ? void(commands.insert(command)) : void(commands.erase(command));
    for (size_t i = 0; i < m_items.size(); ++i) {
        Item& item = m_items[i];
        // For a tab, checked means chosen and follows m_tab, so the sets must not touch it. The
        // loop goes on after a match because several items can have the same command.
        if (item.command != command || item.kind == AccessibleItem::Kind::Tab)
            continue;
        item.enabled = !m_disabled.contains(command);
        item.checked = m_checked.contains(command);
        InvalidateItem(int(i));
        if (View())
            View()->accessibleStateDidChange(int(i));
    }
}

void LTabbedToolBar::EnableCommand(int32_t command, bool enable)
{
    EnableItem(command, enable);
    // Keeps the menu item with the same command in step with the button.
    if (Window())
        Window()->EnableMenuItem(command, enable);
}

void LTabbedToolBar::SetExtraItems(std::vector<LToolBarItem> items, LMenu menu)
{
    m_extra_items = std::move(items);
    m_menu = std::move(menu);
    // Comes last, because it sets the entries of the new menu and arranges the new items.
    ShowExtraItems(true);
}

void LTabbedToolBar::ShowExtraItems(bool show)
{
    m_shows_extra_items = show;
    // Just the entry that would change something is enabled.
    m_menu.EnableItem(kHideExtraItems, show);
    m_menu.EnableItem(kShowExtraItems, !show);
    Arrange();
}

void LTabbedToolBar::OnRButtonUp(int32_t x, int32_t y)
{
    // The position comes in pixels and the menu wants points: at scale 2, pixel 300 becomes 150.
    if (m_menu.GetItemCount() > 0)
        m_menu.PopupAt(*Window(), View(), {x / BackingScale(), y / BackingScale()});
}

bool LTabbedToolBar::OnKeyDown(LKey key)
{
    // The menu key and Shift+F10 open the menu from the keyboard. There is no mouse position then,
    // so it appears at the right end of the tab row, near the extra items.
    const bool asks_for_menu =
        key.key == LSpecialKey(platform::kKeyMenu) || key.key == (platform::kShift | LFunctionKey(10));
    if (!asks_for_menu)
        return LItemBar::OnKeyDown(key);
    OnRButtonUp(Size().width - Points(kMargin), Points(kTabRowHeight));
    return true;
}

void LTabbedToolBar::OnItemPressed(const Item& item)
{
    LWindow* const window = Window();
    if (!window)
        return;
    if (item.kind == AccessibleItem::Kind::Tab) {
        // Tabs are recognized by their command; if two shared one, the first would be taken.
        const auto tab = std::find_if(m_tabs.begin(), m_tabs.end(),
            [&item](const LToolBarTab& candidate) { return candidate.command == item.command; });
        const int32_t number = int32_t(tab - m_tabs.begin()) + 1;
        // A press on the tab already chosen sends nothing.
        if (number == m_tab)
            return;
        SelectTab(number);
    }
    window->SendCommand(item.command);
}

AccessibleContent::Kind LTabbedToolBar::ContentKind() const
{
    return AccessibleContent::Kind::ToolBar;
}

void LTabbedToolBar::Paint(LPaintContext& context)
{
    const LBarColors colors;
    const LPixelSize size = Size();
    const int32_t tab_row = Points(kTabRowHeight);
    const int32_t line = Points(1);
    // The grounds come first, since whatever is painted later covers them.
    context.FillRect(colors.ground, 0, 0, size.width, tab_row);
    context.FillRect(colors.raised, 0, tab_row, size.width, size.height - tab_row);
    context.FillRect(colors.line, 0, tab_row - line, size.width, line);
    context.FillRect(colors.line, 0, size.height - line, size.width, line);
    for (const int32_t x : m_separators)
        context.FillRect(colors.line, x, tab_row + Points(10), line, size.height - tab_row - 2 * Points(10));

    for (int i = 0; i < int(m_items.size()); ++i) {
        const Item& item = m_items[size_t(i)];
        // PaintTab and PaintButton draw their texts with the font set here.
        context.font = item.kind == AccessibleItem::Kind::Tab ? m_font : m_button_font;
        if (item.kind == AccessibleItem::Kind::Tab)
            PaintTab(context, colors, i);
        else
            PaintButton(context, colors, i);
    }
}

void LTabbedToolBar::PaintTab(LPaintContext& context, const LBarColors& colors, int index) const
{
    const Item& item = m_items[size_t(index)];
    const LRectangle& rect = item.rect;
    const LGuiPath::Corners top_corners{.bottomLeft = false, .bottomRight = false};
    const int32_t radius = Points(kRadius);
    const int32_t line = Points(1);
    if (item.checked) {
        // The chosen tab is one with the buttons below it.
        context.FillRoundRect(colors.line, top_corners, rect.left, rect.top, rect.Width(), rect.Height(), radius);
        // One line smaller at the left, right and top, this leaves a border on those sides. It
        // reaches the bottom and covers the line under the row, which opens the tab to the
        // buttons.
        context.FillRoundRect(colors.raised, top_corners, rect.left + line, rect.top + line, rect.Width() - 2 * line,
            rect.Height() - line, radius - line);
        context.FillRoundRect(kAccentColor, {}, rect.left + Points(10), rect.top + line, rect.Width() - 2 * Points(10),
            Points(3), Points(3) / 2.f);
    } else if (IsHovered(index)) {
        // Ends one line earlier than the chosen tab, so the line under the row stays visible.
        context.FillRoundRect(IsPressed(index) ? colors.pressed : colors.hover, top_corners, rect.left, rect.top,
            rect.Width(), rect.Height() - line, radius);
    }
    context.textColor = colors.text;
    context.DrawTextCentered(item.text, rect.left, rect.top + line, rect.Width(), rect.Height() - line);
    if (HasFocusFrame(index))
        PaintFocusFrame(context, rect, Points(kRadius));
}

void LTabbedToolBar::PaintButton(LPaintContext& context, const LBarColors& colors, int index) const
{
    const Item& item = m_items[size_t(index)];
    const LRectangle& rect = item.rect;
    const auto fill = [&](const LGuiColor& color) {
        context.FillRoundRect(
            color, {}, rect.left + Points(1), rect.top, rect.Width() - 2 * Points(1), rect.Height(), Points(kRadius));
    };
    if (item.checked)
        fill(colors.checked);
    // Comes after the checked colour, so that hovering and pressing show on checked buttons, too.
    if (IsHovered(index))
        fill(IsPressed(index) ? colors.pressed : colors.hover);

    // An item without text is painted as an extra one, with a small picture in the middle, even if
    // it belongs to a tab.
    const bool is_extra = item.text.empty();
    const int32_t picture = Points(is_extra ? kExtraPictureSize : kPictureSize);
    const int32_t picture_top = is_extra ? (rect.Height() - picture) / 2 : Points(5);
    const LGuiImage& image = item.enabled ? item.images.normal : item.images.grey;
    image.DrawStretched(
        context.Canvas(), rect.left + (rect.Width() - picture) / 2, rect.top + picture_top, picture, picture);
    // The text gets what the picture leaves: 5 + 32 + 2 are 39 of 62 points, so 23 remain.
    const int32_t text_top = picture_top + picture + Points(2);
    context.textColor = item.enabled ? colors.text : colors.disabledText;
    context.DrawTextCentered(item.text, rect.left, rect.top + text_top, rect.Width(), rect.Height() - text_top);
    if (HasFocusFrame(index))
        PaintFocusFrame(context, rect, Points(kRadius));
}
