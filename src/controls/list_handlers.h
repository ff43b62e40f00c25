#pragma once

#include "windows/window_lists.h"

#include <memory>
#include <string>
#include <vector>

class LListView;
class LTreeView;
class LWindow;

// Through these a window takes part in what the person does with the rows of its lists and trees. It derives from those
// that it needs and attaches them once the control has been made; a control of another kind leaves them unattached.
// Handler and control may go in any order. Positions are pixels of the window's client area.

class LListViewDragHandler {
public:
    LListViewDragHandler() = default;
    LListViewDragHandler(const LListViewDragHandler&) = delete;
    LListViewDragHandler& operator=(const LListViewDragHandler&) = delete;

    void Attach(LWindow* window, int32_t list); // from now on rows can be dragged
    void Detach();
    void ResetDraggingSession(); // ends a drag in progress without a drop

    // The selected row is to move before the target row; the number of rows stands for the end.
    virtual void OnListRowMoved(int32_t /* list */, int32_t /* target */) {}
    virtual void OnListDragBegan(int32_t /* list */) {}
    virtual void OnListDragMoved(int32_t /* list */, int32_t /* x */, int32_t /* y */) {}
    virtual void OnListDragEnded(int32_t /* list */, int32_t /* x */, int32_t /* y */) {}

protected:
    ~LListViewDragHandler() = default;

private:
    std::shared_ptr<LListViewDragHandler> m_self; // ends with this object, and so do the pointers to it
    std::weak_ptr<LListView> m_list;
};

class LTreeViewDragHandler {
public:
    LTreeViewDragHandler() = default;
    LTreeViewDragHandler(const LTreeViewDragHandler&) = delete;
    LTreeViewDragHandler& operator=(const LTreeViewDragHandler&) = delete;

    void Attach(LWindow* window, int32_t tree);
    void Detach();
    void ResetDraggingSession();

    // The selected item was dropped on this one.
    virtual void OnTreeItemDropped(int32_t tree, LTreeItem target) = 0;

protected:
    ~LTreeViewDragHandler() = default;

private:
    std::shared_ptr<LTreeViewDragHandler> m_self;
    std::weak_ptr<LTreeView> m_tree;
};

// With a handler the row keeps its text until the handler sets another one.
class LListViewLabelEditHandler {
public:
    LListViewLabelEditHandler() = default;
    LListViewLabelEditHandler(const LListViewLabelEditHandler&) = delete;
    LListViewLabelEditHandler& operator=(const LListViewLabelEditHandler&) = delete;

    void Attach(LWindow* window, int32_t list);

    virtual bool CanEditListRowName(int32_t /* list */) { return true; } // the selected row's
    virtual void OnListRowRenamed(int32_t list, const std::string& text) = 0;

protected:
    ~LListViewLabelEditHandler() = default;

private:
    std::shared_ptr<LListViewLabelEditHandler> m_self;
};

class LTreeViewLabelEditHandler {
public:
    LTreeViewLabelEditHandler() = default;
    LTreeViewLabelEditHandler(const LTreeViewLabelEditHandler&) = delete;
    LTreeViewLabelEditHandler& operator=(const LTreeViewLabelEditHandler&) = delete;

    void Attach(LWindow* window, int32_t tree);

    virtual void OnTreeItemRenamed(int32_t tree, LTreeItem item, const std::string& text) = 0;

protected:
    ~LTreeViewLabelEditHandler() = default;

private:
    std::shared_ptr<LTreeViewLabelEditHandler> m_self;
};

// Columns whose cells offer texts to choose from.
struct LVDropDownCol {
    int32_t column; // -1 ends the table
    bool flag = false;
};

class LListViewDropDownHandler {
public:
    LListViewDropDownHandler() = default;
    LListViewDropDownHandler(const LListViewDropDownHandler&) = delete;
    LListViewDropDownHandler& operator=(const LListViewDropDownHandler&) = delete;

    void Attach(LWindow* window, int32_t list, const LVDropDownCol* columns);

    virtual std::vector<std::string> GetDropDownTexts(int32_t /* list */, int32_t /* row */, int32_t /* column */)
    {
        return {};
    }
    virtual void OnDropDownPicked(int32_t /* list */, int32_t /* row */, int32_t /* column */, int32_t /* index */) {}

protected:
    ~LListViewDropDownHandler() = default;

private:
    std::shared_ptr<LListViewDropDownHandler> m_self;
};

// Columns with more than a label to edit.
struct LVExtCol {
    int32_t column; // below 0 ends the table
    enum Type : int32_t { kText = 0, kDropDown = 1, kDropDownList = 2 } type = kText;
};

class LListViewExtColumnHandler : public LListViewDropDownHandler {
public:
    void Attach(LWindow* window, int32_t list, const LVExtCol* columns);
    void AttachDropDowns(LWindow* window, int32_t list, const LVExtCol* columns); // those of the table that are some

    virtual void OnCellEditBegan(int32_t /* list */, int32_t /* row */, int32_t /* column */) {}
    virtual void OnCellText(int32_t /* list */, int32_t /* row */, int32_t /* column */, const std::string& /* text */)
    {
    }
    virtual void OnCellEditEnded(
        int32_t /* list */, int32_t /* row */, int32_t /* column */, const std::string& /* text */)
    {
    }

protected:
    ~LListViewExtColumnHandler() = default;

private:
    std::shared_ptr<LListViewExtColumnHandler> m_self;
};
