#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace platform {
class Item;
}
class LListView;
class LWindow;

// All rows of a list. To take some out: DeleteRow for those, Next for the others.
class LVIterator {
public:
    LVIterator(LWindow* window, int32_t list);

    bool IsValid() const;
    int32_t GetRow() const { return m_row; } // -1: ended
    void Next();
    void DeleteRow(); // the next row takes its place

private:
    std::weak_ptr<LListView> m_list;
    int32_t m_row = 0;
};

// The rows that were selected when the iterator was made, whatever becomes of the selection or of rows meanwhile.
class LVSelectedIterator {
public:
    LVSelectedIterator(LWindow* window, int32_t list);

    bool IsValid() const;
    int32_t GetRow() const; // where the row is now; -1: it has been deleted, or the iteration has ended
    void Next() { ++m_index; }

private:
    std::weak_ptr<LListView> m_list;
    std::vector<std::shared_ptr<platform::Item>> m_rows;
    size_t m_index = 0;
};
