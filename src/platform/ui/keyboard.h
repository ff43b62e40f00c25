#pragma once

#include <cstdint>
#include <optional>

// The keys of the keyboard and the layout that the user has chosen. A key's code says where it lies, not what it types:
// 0 is the key that types an A on an American keyboard, whatever it types on this one.
namespace platform {

enum KeyCode : uint16_t {
    kKeyReturn = 36,
    kKeyTab = 48,
    kKeySpace = 49,
    kKeyDelete = 51, // Backspace
    kKeyEscape = 53,
    kKeyCapsLock = 57,
    kKeyClear = 71, // Num Lock
    kKeyVolumeUp = 72,
    kKeyVolumeDown = 73,
    kKeyMute = 74,
    kKeyEnter = 76, // of the number pad
    kKeyF10 = 109,
    kKeyMenu = 110,
    kKeyHelp = 114, // Insert
    kKeyHome = 115,
    kKeyPageUp = 116,
    kKeyForwardDelete = 117, // Delete
    kKeyEnd = 119,
    kKeyPageDown = 121,
    kKeyLeft = 123,
    kKeyRight = 124,
    kKeyDown = 125,
    kKeyUp = 126,
};

// F1 to F20.
inline constexpr uint16_t kFunctionKeys[] = {
    122, 120, 99, 118, 96, 97, 98, 100, 101, 109, 103, 111, 105, 107, 113, 106, 64, 79, 80, 90};

bool isModifierKey(uint16_t key_code);
bool isFunctionKey(uint16_t key_code);

// What a key types with these modifiers (of event.h), 0 when that is no character. With Ctrl or Alt, a key of a
// layout without Latin letters counts as the same key of the American one, so that shortcuts work there.
char16_t characterOfKey(uint16_t key_code, uint32_t modifiers = 0);

// The key that types a character in the current layout, with whatever modifiers.
std::optional<uint16_t> keyOfCharacter(char16_t character);

} // namespace platform
