#pragma once

#include "platform/ui/combo_box.h"

#include <cstdint>
#include <vector>

class LGuiImage;

// A text field of a window with a list of texts to choose from. What the user types is added to the list when editing
// ends. The list may have separators; items are counted without them.
class LComboBox : public platform::ComboBox {
public:
    explicit LComboBox(const platform::Rect& frame);

    // The items of an extended list have pictures, and may have the same text more than once.
    void setIsExtended(bool extended) { m_extended = extended; }

    // Thirty hyphens make a separator. Answers the item, also one that was there already; -1 for a separator.
    int32_t addItem(const std::string& text, void* data = nullptr, const platform::Picture& picture = {},
        const platform::Picture& selected_picture = {});
    int32_t getItemCount() const { return int32_t(m_items.size()); }
    std::string getItemText(int32_t item) const;
    void* getItemDataAtIndex(int32_t item) const;
    int32_t findItem(std::string_view text) const; // -1: none
    void selectItemAtIndex(int32_t item);
    int32_t getSelectedItem() const; // -1 also while another text stands in the field

    void didSelect() override;
    void didChangeText() override;
    void didEndEditing() override;

private:
    struct Item {
        int row;
        void* data;
    };
    const Item* find(int32_t item) const;

    std::vector<Item> m_items;
    bool m_extended = false;
};
