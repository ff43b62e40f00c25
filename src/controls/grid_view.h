#pragma once

#include "foundation/texts/short_string.h"
#include "painting/gui_font.h"
#include "painting/gui_image.h"
#include "windows/command_ids.h"
#include "windows/paint_control.h"
#include "windows/timer_owner.h"
#include "windows/window_lists.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct LGridViewItem {
    int32_t image = -1; // its place among the grid's images
    LStringShortTemplate<char> text;
    void* data = nullptr;
    bool selected = false;

    LRectangle cell = {}; // this and the rest are set by the layout
    LRectangle name = {};
    bool isNameCut = false;
};

// Pictures with their names below, in columns and rows, in groups that may have a title. Items count from 0 through all
// groups. It belongs to its view in the window; see LWindow::CreateGridView. Sizes are pixels.
//
// Whatever changes the selection, the person or the program, sends the selection command; that may end the grid.
class LGridView : public LScrollPaintControl, public LTimerOwner {
public:
    explicit LGridView(LGridViewStyle style);
    ~LGridView() override;

    // The grid in a control's view, also before it is attached; null when there is none.
    static std::shared_ptr<LGridView> FromView(const platform::View* view);

    void Attach(LWindow* window, int32_t id) override;
    void UpdateLayout();

    void SetItemSize(int32_t width, int32_t height); // of the pictures
    bool HasItemSize() const { return m_item_size.width != 0; }
    void SetCellSize(int32_t width, int32_t least_height);

    int32_t AddImage(const LGuiImage& image);
    void ClearImages() { m_images.Clear(); }
    void AddGroup(int32_t key, std::string_view title); // the group -1 is there from the start
    bool HasGroup(int32_t key) const;
    int32_t AddItem(int32_t image, std::string_view text, void* data, int32_t group); // its index; -1: no such group
    void DeleteAllItems();                                                            // the groups stay

    int32_t ItemCount() const { return int32_t(m_items.size()); }
    const LGridViewItem* Item(int32_t index) const; // null when there is none
    int32_t Selection() const { return m_selection; }
    void Select(int32_t index); // -1: none
    void SelectText(std::string_view text);
    void EnsureVisible(int32_t index);

    int32_t selectionCommand = kNoCommand;

private:
    struct Group {
        int32_t key;
        LStringShortTemplate<char> title;
        int32_t count = 0;
        int32_t top = 0; // of the title
    };

    void OnSize() override { UpdateLayout(); }
    void SetRect(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void OnBackingScaleChanged(double scale) override;
    LPixelSize MeasureContent() override;
    int32_t ArrangeInto(int32_t width); // answers the height
    void PlaceName(LGridViewItem& item) const;
    void CreateFonts();

    void PaintContent(LPaintContext& context, LPixelSize visible) override;
    void PaintItem(LPaintContext& context, const LGridViewItem& item, bool has_focus) const;

    // For the whole content, not only what can be seen of it.
    LPixelPoint ContentPoint(int32_t x, int32_t y) const { return {x + GetOriginX(), y + GetOriginY()}; }
    int32_t ItemAt(LPixelPoint point) const;

    void SetSelection(const std::function<bool(int32_t)>& is_selected, int32_t selection);
    void TellSelection();

    void OnMouseMove(int32_t x, int32_t y) override;
    void OnMouseLeave() override;
    void OnLButtonDown(int32_t x, int32_t y) override;
    void OnLButtonDblClk(int32_t x, int32_t y) override { OnLButtonDown(x, y); }
    void OnLButtonUp(int32_t, int32_t) override { EndDrag(); }
    void SelectInRectangle();
    void ScrollWhileDragging();
    void EndDrag();
    void ShowWholeName(int32_t index);

    bool OnKeyDown(LKey key) override { return OnKeyRepeat(key); }
    bool OnKeyRepeat(LKey key) override;
    bool OnChar(char character) override;
    int32_t ItemForKey(uint32_t key) const;
    void OnTimer(int32_t id) override;

    bool TakesFocus() const override { return true; }
    void OnFocusChanged(bool has_focus) override;
    platform::AccessibleContent DescribeContent() const override;
    void PressDescribedItem(int index) override { Select(index); }

    LGridViewStyle m_style;
    LPixelSize m_item_size;
    LPixelSize m_cell_size;
    LGuiImageList m_images;
    std::vector<Group> m_groups;
    std::vector<LGridViewItem> m_items; // in the order of their groups
    int32_t m_selection = -1;           // the one selected last
    LGuiFont m_item_font;
    LGuiFont m_bold_font;
    int32_t m_name_height = 0;

    // While the person draws a rectangle round items: its corners, and what was selected before.
    struct SelectionDrag {
        LPixelPoint anchor;
        LPixelPoint pointer; // in the visible part
        std::vector<bool> selected_before;
    };
    std::optional<SelectionDrag> m_drag;

    std::string m_typed;
    int32_t m_item_with_tip = -1;
    bool m_has_focus = false;
};
