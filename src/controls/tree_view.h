#pragma once

#include "controls/list_handlers.h"
#include "controls/outline_view.h"

#include <memory>
#include <string>

// A tree of a window.
class LTreeView : public LItemView {
public:
    LTreeView(const platform::Rect& frame, const LTreeFlags& flags);

    // Null takes the handler away.
    void setTvDragHandler(const std::shared_ptr<LTreeViewDragHandler>& handler) { m_drag_handler = handler; }
    void setEditHandler(const std::shared_ptr<LTreeViewLabelEditHandler>& handler) { m_edit_handler = handler; }

    void didEdit(platform::Item& item, int column, const std::string& text) override;

    bool canDrag() const override { return !m_drag_handler.expired(); }
    void didDropOn(platform::Item& item, platform::Item& target) override;

private:
    std::weak_ptr<LTreeViewDragHandler> m_drag_handler;
    std::weak_ptr<LTreeViewLabelEditHandler> m_edit_handler;
};
