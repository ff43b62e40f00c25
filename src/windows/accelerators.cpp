/*
 * Turns a pressed key into a command of the window. The key is normalized first, then looked up in
 * the window's own table, then among the common shortcuts; Escape and the help key come last. Each
 * step counts only while no command is found, so a table can take over a common shortcut.
 */
#include "windows/window.h"

#include "platform/ui/window.h"

#include <algorithm>
#include <optional>

using platform::kAlt;
using platform::kCtrl;
using platform::kLogoKey;
using platform::kShift;

namespace {

constexpr uint32_t kDelete = LSpecialKey(platform::kKeyDelete);
constexpr uint32_t kForwardDelete = LSpecialKey(platform::kKeyForwardDelete);

// Shortcuts of every window.
constexpr struct {
    uint32_t key;
    int32_t command;
} kCommonKeys[] = {
    {kCtrl | ',', 'pref'},
    {kCtrl | 'H', 'hide'},
    {kAlt | kCtrl | 'H', 'hido'},
    {kCtrl | 'M', 'mini'},
    {kAlt | kCtrl | 'M', 'mina'},
    {kCtrl | 'Q', 'quit'},
    {kCtrl | 'W', kCommandCancel},
    {kLogoKey | kAlt | kCtrl | 'R', 9400},
};

std::optional<int32_t> FindCommand(uint32_t key, LAcceleratorTable table)
{
    const auto entry =
        std::find_if(table.begin(), table.end(), [key](const LAccelerator& a) { return a.key.key == key; });
    return entry == table.end() ? std::nullopt : std::optional(entry->command);
}

} // namespace

// The first row wins where several keys lead to the same command.
const LAccelerator* LFindAccelerator(LAcceleratorTable table, int32_t command)
{
    const auto entry =
        std::find_if(table.begin(), table.end(), [command](const LAccelerator& row) { return row.command == command; });
    return entry == table.end() ? nullptr : &*entry;
}

uint32_t LShortcutKey(uint32_t key)
{
    const uint32_t modifiers = key & kKeyModifiers, bare = key & ~kKeyModifiers;
    // Forward delete takes the place of kDelete and keeps its modifiers: Ctrl with it is looked up
    // as kDelete | kCtrl. The other delete key becomes 0 with any modifiers.
    return bare == kDelete ? 0 : bare == kForwardDelete ? kDelete | modifiers : key;
}

bool LWindow::TranslateAccelerator(uint32_t key, LAcceleratorTable table)
{
    key = LShortcutKey(key);
    std::optional<int32_t> command = FindCommand(key, table);
    // Where a table has only one of Delete and Ctrl+Delete, it serves for both.
    if (!command && (key & ~kCtrl) == kDelete)
        command = FindCommand(key ^ kCtrl, table);
    for (const auto& common : kCommonKeys) {
        if (!command && common.key == key)
            command = common.command;
    }
    const platform::Window* const native = GetNativeWindow();
    // Escape without modifiers cancels only at the level of a modal panel; elsewhere it needs a
    // row in the table.
    if (!command && key == LSpecialKey(platform::kKeyEscape) && native &&
        native->level() == platform::WindowLevel::ModalPanel)
        command = kCommandCancel;
    if (!command && key == (kShift | kCtrl | '/')) {
        OnHelp();
        return true;
    }
    if (command)
        SendCommand(*command);
    // Tells that a command was found, not what its handler did.
    return command.has_value();
}
