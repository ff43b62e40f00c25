#pragma once

#include "controls/item_bar.h"
#include "painting/gui_font.h"
#include "windows/menus/menu.h"

#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <vector>

struct LBarColors;

struct LToolBarItem {
    enum class Style { Button, Radio, Separator } style = Style::Button;
    int32_t command = kNoCommand;
    int32_t image = 0; // resource number
    const char* text = "";
    const char* tip = "";
};

struct LToolBarTab {
    const char* title;
    int32_t command; // sent when the person chooses the tab
    std::span<const LToolBarItem> items;
};

// The strip at the top of the main window: a row of tabs, and below it the buttons of the tab that is chosen. Buttons
// are named by their command; one that stands on several tabs is enabled and checked on all of them.
class LTabbedToolBar : private LItemBar {
public:
    void Create(LWindow& owner, std::span<const LToolBarTab> tabs, LAcceleratorTable shortcuts); // must outlive it

    int32_t Layout(int32_t top, int32_t width); // answers where it ends

    void SelectTab(int32_t tab); // from 1; sends no command
    int32_t SelectedTab() const { return m_tab; }

    void EnableItem(int32_t command, bool enable) { Mark(m_disabled, command, !enable); }
    void EnableCommand(int32_t command, bool enable); // in the owner's menus too
    void CheckItem(int32_t command, bool checked) { Mark(m_checked, command, checked); }

    // Small pictures at the right end of the tabs' row, from there to the left, and the toolbar's context menu. In that
    // the person hides the pictures (9301) and brings them back (9302).
    void SetExtraItems(std::vector<LToolBarItem> items, LMenu menu);
    void HideHiddenOptions() { ShowExtraItems(false); }
    void ShowHiddenOptions() { ShowExtraItems(true); }

private:
    platform::AccessibleContent::Kind ContentKind() const override;
    void OnItemPressed(const Item& item) override;
    void Paint(LPaintContext& context) override;
    void OnSize() override;
    void OnBackingScaleChanged(double scale) override;
    void OnRButtonUp(int32_t x, int32_t y) override;
    bool OnKeyDown(LKey key) override;

    void Mark(std::set<int32_t>& commands, int32_t command, bool marked);
    void Arrange();
    int32_t WidthOf(const LToolBarItem& item) const;
    void ChooseButtonFont(std::span<const LToolBarItem> buttons);
    Item MakeItem(const LToolBarItem& from) const;
    void PaintTab(LPaintContext& context, const LBarColors& colors, int index) const;
    void PaintButton(LPaintContext& context, const LBarColors& colors, int index) const;
    void ShowExtraItems(bool show);
    const LToolBarTab& ChosenTab() const { return m_tabs[size_t(m_tab) - 1]; }

    std::span<const LToolBarTab> m_tabs;
    std::vector<LToolBarItem> m_extra_items;
    LMenu m_menu;
    LAcceleratorTable m_shortcuts;
    int32_t m_tab = 1;
    std::set<int32_t> m_disabled;
    std::set<int32_t> m_checked;
    bool m_shows_extra_items = true;
    LGuiFont m_font;
    LGuiFont m_button_font;
    std::vector<int32_t> m_separators; // where they stand
};
