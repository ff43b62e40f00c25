/*
 * Puts tab views into windows and lets the program use them by id. A change of tab can send one
 * command before and one after it. The methods of LWindowControls look the tab view up at every
 * call; without one they do nothing or return 0, null or an empty text.
 */
#include "controls/tab_view.h"

#include "controls/waiting_frame.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/window_controls.h"

void LTabView::send(int32_t command)
{
    // Both commands are -1 at first, so a new tab view sends nothing until one is set.
    if (command >= 0)
        sendCommand(*this, command, LGetOwnerWindow(this));
}

void LWindowControls::CreateTabView(int32_t id)
{
    const platform::Rect frame = LWaitingFrame();
    CreateTabViewAt(id, frame.x, frame.y, frame.width, frame.height);
}

platform::View* LWindowControls::CreateTabViewAt(int32_t id, double x, double y, double width, double height)
{
    AddItem(id, std::make_shared<LTabView>(platform::Rect{x, y, width, height}));
    return FindItem<LTabView>(id);
}

void LWindowControls::TabInsert(int32_t id, std::string_view title, int32_t index)
{
    if (auto* const tabs = FindItem<LTabView>(id))
        tabs->insertTab(index, std::string(title));
}

void LWindowControls::TabInsertTabs(int32_t id, std::span<const char* const> titles)
{
    // Counting starts at 0, so the new tabs go in front of those already there.
    int32_t index = 0;
    for (const char* const title : titles)
        TabInsert(id, title, index++);
}

void LWindowControls::TabRemove(int32_t id, int32_t index)
{
    if (auto* const tabs = FindItem<LTabView>(id))
        tabs->removeTab(index);
}

void LWindowControls::TabRemoveAll(int32_t id)
{
    // Taking away the first tab moves the others down, so index 0 is right until none is left.
    while (TabGetCount(id) > 0)
        TabRemove(id, 0);
}

int32_t LWindowControls::TabGetCount(int32_t id) const
{
    const auto* const tabs = FindItem<LTabView>(id);
    return tabs ? tabs->tabCount() : 0;
}

int32_t LWindowControls::TabGetCurrent(int32_t id) const
{
    const auto* const tabs = FindItem<LTabView>(id);
    // 0 can mean the first tab, no tabs or no tab view; TabGetCount tells the first case from the
    // others.
    return tabs && tabs->tabCount() ? tabs->selectedTab() : 0;
}

void LWindowControls::TabSelect(int32_t id, int32_t index)
{
    auto* const tabs = FindItem<LTabView>(id);
    if (tabs && index >= 0)
        tabs->select(index);
}

std::string LWindowControls::TabGetLabel(int32_t id, int32_t index) const
{
    const auto* const tabs = FindItem<LTabView>(id);
    return tabs ? tabs->label(index) : std::string();
}

void LWindowControls::TabSetCommand(int32_t id, int32_t command)
{
    // This is the command sent after the change; the one before it can be set only on the LTabView
    // itself.
    if (auto* const tabs = FindItem<LTabView>(id))
        tabs->setSelectedCmd(command);
}
