#include "windows/key.h"

#include "foundation/texts/encodings.h"
#include "platform/base/letters.h"
#include "platform/ui/application.h"

#include <algorithm>
#include <bit>
#include <cwctype>
#include <iterator>

using platform::characterOfKey;
using platform::keyOfCharacter;

namespace {

char16_t Upper(char16_t character)
{
    const char16_t latin = platform::capitalLetter(character);
    return latin != character ? latin : char16_t(std::towupper(character));
}

char16_t Lower(char16_t character)
{
    const char16_t latin = platform::smallLetter(character);
    return latin != character ? latin : char16_t(std::towlower(character));
}

bool IsPrintable(char16_t character)
{
    // The C library judges only ASCII when the program runs without a locale.
    return character > 0xA0 || (character >= 0x20 && character < 0x7F);
}

// Keys that stand for no character.
bool IsSpecialKey(uint16_t code)
{
    switch (code) {
    case platform::kKeyReturn:
    case platform::kKeyTab:
    case platform::kKeyDelete:
    case platform::kKeyEscape:
    case platform::kKeyClear:
    case platform::kKeyVolumeUp:
    case platform::kKeyVolumeDown:
    case platform::kKeyMute:
    case platform::kKeyEnter:
        return true;
    default:
        return platform::isFunctionKey(code) || (code >= platform::kKeyMenu && code <= platform::kKeyUp);
    }
}

// The key that a value stands for or that types its character.
std::optional<uint16_t> KeyCode(uint32_t key)
{
    return key > 0xFFFFFF ? uint16_t(key >> 24) : keyOfCharacter(char16_t(key));
}

std::string KeyName(uint16_t code)
{
    static constexpr struct {
        uint16_t code;
        const char* name;
    } kNames[] = {
        {platform::kKeyReturn, "Return"},
        {platform::kKeyTab, "Tab"},
        {platform::kKeySpace, "Space"},
        {platform::kKeyCapsLock, "Caps Lock"},
        {platform::kKeyDelete, "Del"}, // see LShortcutKey
        {platform::kKeyForwardDelete, "Del"},
        {platform::kKeyEscape, "Esc"},
        {platform::kKeyClear, "Num Lock"},
        {platform::kKeyVolumeUp, "Volume Up"},
        {platform::kKeyVolumeDown, "Volume Down"},
        {platform::kKeyMute, "Mute"},
        {platform::kKeyEnter, "Enter"},
        {platform::kKeyMenu, "Menu"},
        {platform::kKeyHelp, "Ins"},
        {platform::kKeyHome, "Home"},
        {platform::kKeyEnd, "End"},
        {platform::kKeyPageUp, "PgUp"},
        {platform::kKeyPageDown, "PgDown"},
        {platform::kKeyLeft, "Left"},
        {platform::kKeyRight, "Right"},
        {platform::kKeyUp, "Up"},
        {platform::kKeyDown, "Down"},
    };
    for (const auto& entry : kNames) {
        if (entry.code == code)
            return entry.name;
    }
    const auto function_key = std::ranges::find(platform::kFunctionKeys, code);
    if (function_key != std::end(platform::kFunctionKeys))
        return "F" + std::to_string(function_key - std::begin(platform::kFunctionKeys) + 1);
    return "Unknown";
}

} // namespace

LKey::LKey(uint32_t key, bool caps_lock) : key(key), capsLock(caps_lock)
{
    if (key > 0xFFFF)
        return;
    const bool is_capital = (key >= 'A' && key <= 'Z') || (key >= 0xC0 && key <= 0xDE && key != 0xD7);
    if (!caps_lock && is_capital) {
        shift = true;
        return;
    }
    if (const auto code = keyOfCharacter(char16_t(key))) {
        const char16_t with_shift = Upper(characterOfKey(*code, platform::kShift));
        shift = with_shift == key && with_shift != Upper(characterOfKey(*code));
    }
}

char16_t LKey::GetCharacter() const
{
    const auto code = KeyCode(key);
    if (!code) {
        const char16_t character = char16_t(key);
        return shift || capsLock ? character : Lower(character);
    }
    uint32_t modifiers = 0;
    if (capsLock)
        modifiers |= platform::kCapsLock;
    if (shift || (key & platform::kShift))
        modifiers |= platform::kShift;
    return characterOfKey(*code, modifiers);
}

std::string LKey::GetCharacterUTF8() const
{
    const char16_t character = GetCharacter();
    return character ? LUTF16ToUTF8({&character, 1}) : std::string();
}

std::string LKey::GetCharacterLowerUTF8() const
{
    const char16_t character = Lower(GetCharacter());
    return character ? LUTF16ToUTF8({&character, 1}) : std::string();
}

bool LKey::ShiftChangesCharacter() const
{
    if (!IsPrintable(char16_t(key)))
        return false;
    const auto code = KeyCode(key);
    return code && Upper(characterOfKey(*code)) != Upper(characterOfKey(*code, platform::kShift));
}

std::string LKey::GetShortcutText() const
{
    const bool is_space = (key & 0xFF) == ' ';
    std::string text;
    if (key & platform::kLogoKey)
        text += "Meta+";
    if (key & platform::kCtrl)
        text += "Ctrl+";
    if (key & platform::kAlt)
        text += "Alt+";
    // A Shift that turns 1 into an exclamation mark shows as the exclamation mark.
    if ((key & platform::kShift) && (is_space || !ShiftChangesCharacter()))
        text += "Shift+";

    if (is_space)
        return text + "Space";
    if (!(key & ~kKeyModifiers)) {
        if (!text.empty())
            text.pop_back();
        return text;
    }
    if (!IsPrintable(char16_t(key)))
        return text + KeyName(uint16_t(key >> 24));
    const char16_t character = Upper(GetCharacter());
    return text + LUTF16ToUTF8({&character, 1});
}

std::string LTipWithShortcut(std::string_view text, int32_t command, LAcceleratorTable shortcuts)
{
    const LAccelerator* const shortcut = LFindAccelerator(shortcuts, command);
    return std::string(text) + (shortcut ? " (" + shortcut->key.GetShortcutText() + ")" : "");
}

LKey LKeyFromEvent(const platform::Event& event)
{
    LKey result;
    result.capsLock = event.modifiers & platform::kCapsLock;
    result.key = event.modifiers & kKeyModifiers;
    if (platform::isModifierKey(event.keyCode))
        return result;
    if (!IsSpecialKey(event.keyCode)) {
        // In shortcuts, keys count as on a layout that has Latin letters.
        char16_t character = characterOfKey(event.keyCode, event.modifiers & (platform::kCtrl | platform::kAlt));
        if (!character && !event.text.empty())
            character = LUTF8ToUTF16(event.text)[0];
        if (character) {
            result.key |= Upper(character);
            return result;
        }
    }
    result.key |= LSpecialKey(event.keyCode);
    return result;
}

LKey& LCurrentKeyState()
{
    static LKey state;
    return state;
}

bool LIsModifierDown(uint32_t key)
{
    const uint32_t down = platform::Application::shared().modifiersDown();
    LKey& state = LCurrentKeyState();
    state.key = (state.key & ~kKeyModifiers) | (down & kKeyModifiers);
    state.capsLock = down & platform::kCapsLock;
    const bool is_one = std::has_single_bit(key) && (key & kKeyModifiers);
    return key == state.key || (is_one && (down & key));
}
