#pragma once

#include "platform/ui/event.h"
#include "platform/ui/keyboard.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// The modifiers that count in a key; Caps Lock is told apart.
inline constexpr uint32_t kKeyModifiers = platform::kCtrl | platform::kShift | platform::kAlt | platform::kLogoKey;

// A key that stands for no character, such as platform::kKeyEscape, as a value for LKey.
constexpr uint32_t LSpecialKey(uint16_t key_code)
{
    return uint32_t(key_code) << 24;
}

constexpr uint32_t LFunctionKey(int number)
{
    return LSpecialKey(platform::kFunctionKeys[number - 1]);
}

// A key and the modifiers pressed with it: in the low 16 bits a character (letters in upper case), or in the top byte
// the code of a key without one; between them the modifiers of platform/ui/event.h.
struct LKey {
    uint32_t key = 0;
    bool capsLock = false;
    bool shift = false; // the character needs Shift on the current layout

    LKey() = default;
    LKey(uint32_t key, bool caps_lock = false);

    bool HasKeyCodeBits() const { return key & 0x3F000000; }

    // What the key types on the current layout; 0 when it types nothing.
    char16_t GetCharacter() const;
    std::string GetCharacterUTF8() const;
    std::string GetCharacterLowerUTF8() const;

    // True for 1, which Shift turns into an exclamation mark on many layouts; false for A.
    bool ShiftChangesCharacter() const;

    // As menus and tips show it: "Ctrl+Shift+S".
    std::string GetShortcutText() const;
};

LKey LKeyFromEvent(const platform::Event& event);

// The last key pressed in a view with a key handler, and the modifiers as last seen.
LKey& LCurrentKeyState();

// Whether one of the modifiers is held now, or nothing but this key with its modifiers.
bool LIsModifierDown(uint32_t key);

// One row of a window's shortcuts.
struct LAccelerator {
    LKey key;
    int32_t command;
};
using LAcceleratorTable = std::span<const LAccelerator>;

const LAccelerator* LFindAccelerator(LAcceleratorTable table, int32_t command); // the first one; null without any

// A pressed key as tables of shortcuts have it: Delete is called kKeyDelete there. Backspace is no shortcut: it mends
// what is typed, and pressed a moment too late it would remove the file that has just been named.
uint32_t LShortcutKey(uint32_t key);

// The tip of a command: "Play (Ctrl+Y)", or the text alone when it has no shortcut.
std::string LTipWithShortcut(std::string_view text, int32_t command, LAcceleratorTable shortcuts);
