#pragma once

// For this folder only.

#include "platform/ui/item_view.h"

#include <QAbstractItemModel>
#include <QIcon>
#include <functional>
#include <map>

namespace platform {

// The rows of an item view as Qt wants to see them.
class ItemModel : public QAbstractItemModel {
public:
    std::vector<ItemColumn> columns;
    std::vector<QIcon> images;
    std::map<int, QIcon> openImages; // what open items show in their place
    bool isEditable = false;
    bool hasCheckBoxes = false;
    std::function<void(Item&)> didCheck;

    ItemModel();

    Item& root() const { return *m_root; }
    int itemCount() const { return m_count; }
    QModelIndex indexOf(const Item& item, int column = 0) const; // invalid for the root and for removed items
    Item& itemOf(const QModelIndex& index) const;                // the root when the index is invalid
    void setColumns(std::vector<ItemColumn> shown);

    Item& insert(Item& parent, int row, std::shared_ptr<Item> item);
    Item& insertSorted(Item& parent, std::shared_ptr<Item> item);
    void remove(Item& item);
    void removeAll();
    void setText(Item& item, int column, const std::string& text);
    void setImage(Item& item, int image);
    void setChecked(Item& item, bool checked);
    void sortByName();

    QModelIndex index(int row, int column, const QModelIndex& parent) const override;
    QModelIndex parent(const QModelIndex& index) const override;
    int rowCount(const QModelIndex& parent) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    void sort(int column, Qt::SortOrder order) override; // the first level

private:
    static std::shared_ptr<Item> makeRoot();
    void changeOrder(const std::function<void()>& change);
    void changed(const Item& item, int column);

    std::shared_ptr<Item> m_root;
    int m_count = 0;
};

} // namespace platform
