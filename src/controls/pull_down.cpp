/*
 * Puts lists to choose from into windows and lets the program use them by id. LPullDown keeps a
 * data pointer for each item beside the titles of its base class. A choice sends the command set
 * for the list; opening, closing and losing the focus go out as key commands. The methods of
 * LWindowControls look the list up at every call and have a plain answer, such as -1 or null, when
 * there is none.
 */
#include "controls/pull_down.h"

#include "controls/number_text.h"
#include "controls/waiting_frame.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/window_controls.h"

#include <algorithm>

int32_t LPullDown::addItem(const std::string& title, void* data)
{
    // Pointers and titles are matched by index alone, so items must be added and removed through
    // this class. Only the pointer is kept; what it points to stays with the caller.
    m_data.push_back(data);
    return PullDown::addItem(title);
}

void LPullDown::deleteAllItems()
{
    m_data.clear();
    removeAllItems();
}

void* LPullDown::getItemDataAtIndex(int32_t index) const
{
    // The -1 that PullDownGetSelection can return may be passed on here and gives null.
    return index >= 0 && size_t(index) < m_data.size() ? m_data[index] : nullptr;
}

int32_t LPullDown::findItemWithData(const void* data) const
{
    // The first of several equal pointers wins. Items added without data hold null, so a search
    // for null finds the first of these.
    const auto found = std::find(m_data.begin(), m_data.end(), data);
    return found != m_data.end() ? int32_t(found - m_data.begin()) : -1;
}

void LPullDown::willOpen()
{
    sendCommandWithKey(*this, LCommandKeyMenuOpen, LGetOwnerWindow(this));
}

void LPullDown::didClose()
{
    sendCommandWithKey(*this, LCommandKeyMenuClose, LGetOwnerWindow(this));
}

void LPullDown::didSelect()
{
    sendCommand(*this, m_command, LGetOwnerWindow(this));
}

bool LPullDown::resignFirstResponder()
{
    sendCommandWithKey(*this, LCommandKeyEditEnd, LGetOwnerWindow(this));
    return true;
}

void LWindowControls::CreatePullDown(int32_t id)
{
    const platform::Rect frame = LWaitingFrame();
    CreatePullDownAt(id, frame.x, frame.y, frame.width, frame.height);
}

platform::View* LWindowControls::CreatePullDownAt(int32_t id, double x, double y, double width, double height)
{
    const platform::Insets room = {3, 0, 3, 3}; // around what is seen of it, which is to stand exactly there
    // The frame grows by the room: with x 10 and width 100 it begins at 7 and is 106 wide, so that
    // the visible part runs from 10 to 110.
    const auto list = std::make_shared<LPullDown>(
        platform::Rect{x - room.left, y, width + room.left + room.right, height + room.bottom});
    list->setInsets(room);
    // Until PullDownSetCommand sets another command, a choice sends the id of the list.
    list->setSelectionChangeCommand(id);
    AddItem(id, list);
    return FindItem<LPullDown>(id);
}

int32_t LWindowControls::PullDownAddItem(int32_t id, std::string_view title)
{
    return PullDownAddItemWithData(id, title, nullptr);
}

int32_t LWindowControls::PullDownAddItemWithData(int32_t id, std::string_view title, void* data)
{
    auto* const list = FindItem<LPullDown>(id);
    return list ? list->addItem(std::string(title), data) : -1;
}

void LWindowControls::PullDownAddItems(int32_t id, std::span<const char* const> titles)
{
    for (const char* const title : titles)
        PullDownAddItem(id, title);
}

void LWindowControls::PullDownClear(int32_t id)
{
    if (auto* const list = FindItem<LPullDown>(id))
        list->deleteAllItems();
}

int32_t LWindowControls::PullDownGetCount(int32_t id) const
{
    const auto* const list = FindItem<LPullDown>(id);
    return list ? list->itemCount() : -1;
}

void LWindowControls::PullDownSelect(int32_t id, int32_t index)
{
    // Without a list the count is -1 and the test fails for any index, so the result of FindItem
    // needs no check below.
    if (index >= 0 && index < PullDownGetCount(id))
        FindItem<LPullDown>(id)->select(index);
}

void LWindowControls::PullDownSelectText(int32_t id, std::string_view title)
{
    // The first of equal titles is selected; without a match the selection stays as it is.
    for (int32_t index = 0; index < PullDownGetCount(id); ++index) {
        if (PullDownGetItemText(id, index) == title) {
            PullDownSelect(id, index);
            return;
        }
    }
}

int32_t LWindowControls::PullDownGetSelection(int32_t id) const
{
    const auto* const list = FindItem<LPullDown>(id);
    return list ? list->selectedIndex() : -1;
}

std::string LWindowControls::PullDownGetSelectedText(int32_t id) const
{
    return PullDownGetItemText(id, PullDownGetSelection(id));
}

int32_t LWindowControls::PullDownGetSelectedInt(int32_t id) const
{
    // The title "12 pt" gives 12. A title without a number gives 0, which cannot be told from a
    // title "0".
    return LTextToInt(PullDownGetSelectedText(id));
}

std::string LWindowControls::PullDownGetItemText(int32_t id, int32_t index) const
{
    const auto* const list = FindItem<LPullDown>(id);
    return list ? list->itemTitle(index) : std::string();
}

void* LWindowControls::PullDownGetItemData(int32_t id, int32_t index) const
{
    const auto* const list = FindItem<LPullDown>(id);
    return list ? list->getItemDataAtIndex(index) : nullptr;
}

int32_t LWindowControls::PullDownFindData(int32_t id, void* data) const
{
    const auto* const list = FindItem<LPullDown>(id);
    return list ? list->findItemWithData(data) : -1;
}

void LWindowControls::PullDownSetCommand(int32_t id, int32_t command)
{
    if (auto* const list = FindItem<LPullDown>(id))
        list->setSelectionChangeCommand(command);
}
