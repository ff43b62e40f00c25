#pragma once

#include "controls/list_handlers.h"
#include "controls/outline_view.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// A list of a window: rows of texts under columns. It takes rows once it has columns.
class LListView : public LItemView {
public:
    LListView(const platform::Rect& frame, const LListFlags& flags);

    // Widths are in points. With a section, those that the user has chosen are kept in the settings.
    void setColumns(const LVColDynamicGlobal* columns, double character_width, std::string_view section);
    void reset(); // without columns, rows, commands and handlers

    platform::Item* itemAtRow(int32_t row) const; // null when there is no such row

    // Null takes the handler away.
    void setLvDragHandler(const std::shared_ptr<LListViewDragHandler>& handler) { m_drag_handler = handler; }
    void setEditHandler(const std::shared_ptr<LListViewLabelEditHandler>& handler) { m_edit_handler = handler; }
    void setDropDownColumns(const std::shared_ptr<LListViewDropDownHandler>& handler, const LVDropDownCol* columns);
    void setExtColumns(const std::shared_ptr<LListViewExtColumnHandler>& handler, const LVExtCol* columns);

    void didResizeColumns() override;

    bool willEdit(platform::Item& item, int column) override;
    void didChangeEditedText(platform::Item& item, int column, const std::string& text) override;
    void didEdit(platform::Item& item, int column, const std::string& text) override;
    void didEndEditing(platform::Item& item, int column) override;
    std::vector<std::string> choices(platform::Item& item, int column) override;
    void didChoose(platform::Item& item, int column, int choice) override;

    bool canDrag() const override { return !m_drag_handler.expired(); }
    void didBeginDrag() override;
    void didDragTo(platform::Point point) override;
    void didEndDrag(platform::Point point) override;
    void didDropBefore(platform::Item& item, int row) override;

private:
    std::shared_ptr<LListViewExtColumnHandler> extHandler(int column) const; // null for other columns

    std::string m_section; // of the settings
    std::weak_ptr<LListViewDragHandler> m_drag_handler;
    std::weak_ptr<LListViewLabelEditHandler> m_edit_handler;
    std::weak_ptr<LListViewDropDownHandler> m_drop_down_handler;
    std::weak_ptr<LListViewExtColumnHandler> m_ext_handler;
    std::vector<int32_t> m_drop_down_columns;
    std::vector<int32_t> m_ext_columns;
};
