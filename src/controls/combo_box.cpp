/*
 * Keeps a list of items beside the rows of the platform's combo box, so that callers can count
 * without separators and attach data to each item. Indexes given out are positions in that list,
 * and are turned into rows when the platform is asked. The second half gives windows access by
 * control id: where the id names no combo box, these functions do nothing or answer with an empty
 * value, 0 or -1. User input runs the other way, through the did-functions, which send commands to
 * the owner window.
 */
#include "controls/combo_box.h"

#include "controls/number_text.h"
#include "controls/waiting_frame.h"
#include "painting/gui_image.h"
#include "platform/ui/window.h"
#include "windows/command_routing.h"
#include "windows/window.h"
#include "windows/window_controls.h"

#include <algorithm>

static constexpr std::string_view kSeparator = "------------------------------";

LComboBox::LComboBox(const platform::Rect& frame) : ComboBox(frame)
{
    setInsets({0, 0, 3, 3});
}

int32_t LComboBox::addItem(
    const std::string& text, void* data, const platform::Picture& picture, const platform::Picture& selected_picture)
{
    if (text == kSeparator) {
        addSeparator();
        return -1;
    }
    // A plain list holds each text once: adding it again answers the first item, whose data and
    // pictures stay as they were. An extended list skips the search.
    const int32_t present = m_extended ? -1 : findItem(text);
    if (present >= 0)
        return present;
    // Row and index part ways after a separator: with A, a separator and B, B has row 2 but index
    // 1.
    m_items.push_back({ComboBox::addItem(text, picture, selected_picture), data});
    return getItemCount() - 1;
}

// The bounds check that the functions taking an index share. Because of it, the -1 of a failed
// search can be passed on without a test.
const LComboBox::Item* LComboBox::find(int32_t item) const
{
    return item >= 0 && item < getItemCount() ? &m_items[item] : nullptr;
}

std::string LComboBox::getItemText(int32_t item) const
{
    const Item* const found = find(item);
    return found ? rowText(found->row) : std::string();
}

void* LComboBox::getItemDataAtIndex(int32_t item) const
{
    const Item* const found = find(item);
    return found ? found->data : nullptr;
}

int32_t LComboBox::findItem(std::string_view text) const
{
    const auto found =
        std::find_if(m_items.begin(), m_items.end(), [&](const Item& item) { return rowText(item.row) == text; });
    return found != m_items.end() ? int32_t(found - m_items.begin()) : -1;
}

void LComboBox::selectItemAtIndex(int32_t item)
{
    if (const Item* const found = find(item))
        select(found->row);
}

int32_t LComboBox::getSelectedItem() const
{
    const int row = selectedRow();
    const auto found =
        std::find_if(m_items.begin(), m_items.end(), [row](const Item& item) { return item.row == row; });
    // The selected row alone is not enough, since the user may have typed something else after
    // choosing it. Its text must still be the one in the field.
    return found != m_items.end() && rowText(row) == text() ? int32_t(found - m_items.begin()) : -1;
}

void LComboBox::didSelect()
{
    sendCommand(*this, kNoCommand, LGetOwnerWindow(this));
}

void LComboBox::didChangeText()
{
    LWindow* const window = LGetOwnerWindow(this);
    // The tip goes before the command is sent, so that a tip which the handler shows is not hidden
    // again.
    if (window)
        window->HideBubbleTip();
    sendCommandWithKey(*this, LCommandKeyTextChange, window);
}

void LComboBox::didEndEditing()
{
    // Added before the command goes out, so the handler already finds the text in the list.
    if (!text().empty() && findItem(text()) < 0)
        addItem(text());
    // No end of editing is reported while the list is open, as the user is still choosing.
    if (!isOpen())
        sendCommandWithKey(*this, LCommandKeyEditEnd, LGetOwnerWindow(this));
}

void LWindowControls::CreateComboBoxAt(int32_t id, double x, double y, double width)
{
    AddItem(id, std::make_shared<LComboBox>(platform::Rect{x, y, width, 24}));
}

void LWindowControls::ComboSetExtended(int32_t id, bool extended)
{
    if (auto* const combo = FindItem<LComboBox>(id))
        combo->setIsExtended(extended);
}

void LWindowControls::ComboSetNumeric(int32_t id)
{
    if (auto* const combo = FindItem<LComboBox>(id)) {
        // Texts that are in the list are let through even if they are not numbers, so a numeric
        // field can still offer words to choose from.
        LTakeNumbersOnly(*combo, kAnyDecimals, [combo](std::string_view text) { return combo->findItem(text) >= 0; });
        combo->stopCompleting();
    }
}

void LWindowControls::ComboAddItems(int32_t id, std::span<const char* const> texts)
{
    if (auto* const combo = FindItem<LComboBox>(id))
        for (const char* const text : texts)
            combo->addItem(text);
}

int32_t LWindowControls::ComboAddItemWithData(
    int32_t id, std::string_view text, const LGuiImage& image, const LGuiImage& selected_image, void* data)
{
    auto* const combo = FindItem<LComboBox>(id);
    // The answer -1 means either that there is no such combo box or that the text was a separator.
    return combo ? combo->addItem(std::string(text), data, image.GetImage(), selected_image.GetImage()) : -1;
}

int32_t LWindowControls::ComboGetCount(int32_t id) const
{
    const auto* const combo = FindItem<LComboBox>(id);
    return combo ? combo->getItemCount() : 0;
}

void* LWindowControls::ComboGetItemData(int32_t id, int32_t index) const
{
    const auto* const combo = FindItem<LComboBox>(id);
    return combo ? combo->getItemDataAtIndex(index) : nullptr;
}

std::string LWindowControls::ComboGetText(int32_t id) const
{
    const auto* const combo = FindItem<LComboBox>(id);
    return combo ? combo->text() : std::string();
}

void LWindowControls::ComboSetText(int32_t id, std::string_view text)
{
    auto* const combo = FindItem<LComboBox>(id);
    // Setting the text that is already there changes nothing, not even the selection.
    if (!combo || combo->text() == text)
        return;
    combo->setText(std::string(text));
    // Selects the item of the same text, if there is one. Otherwise findItem answers -1, the
    // selection call does nothing, and the text stays as free text.
    combo->selectItemAtIndex(combo->findItem(text));
}

int32_t LWindowControls::ComboFindText(int32_t id, std::string_view text) const
{
    const auto* const combo = FindItem<LComboBox>(id);
    return combo ? combo->findItem(text) : -1;
}

void LWindowControls::ComboSelect(int32_t id, int32_t index)
{
    if (auto* const combo = FindItem<LComboBox>(id))
        combo->selectItemAtIndex(index);
}

int32_t LWindowControls::ComboGetSelection(int32_t id) const
{
    const auto* const combo = FindItem<LComboBox>(id);
    return combo ? combo->getSelectedItem() : -1;
}

int32_t LWindowControls::ComboGetInt(int32_t id) const
{
    // Goes by the text in the field rather than by a selected item, so typed numbers count as
    // well.
    return LTextToInt(ComboGetText(id));
}

void LWindowControls::ComboSetInt(int32_t id, int32_t value)
{
    ComboSetText(id, std::to_string(value));
}

void LWindowControls::ComboPasteText(int32_t id, std::string_view text)
{
    if (auto* const combo = FindItem<LComboBox>(id))
        combo->insert(std::string(text));
}

void LWindowControls::ComboSelectText(int32_t id, int32_t from, int32_t to)
{
    auto* const combo = FindItem<LComboBox>(id);
    if (!combo)
        return;
    // The field gets the keyboard first if it is not being edited, and the range is set after
    // that.
    if (!combo->isEditing())
        SetFocusView(combo);
    SetItemTextSelection(id, from, to);
}

void LWindowControls::ComboSetCommand(int32_t id, int32_t command)
{
    // Takes the view of any control, not just a combo box. For a combo box, didEndEditing sends
    // this command.
    if (platform::View* const view = GetControlView(id))
        setCommandId(*view, command, LCommandKeyEditEnd);
}
