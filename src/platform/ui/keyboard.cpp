/*
 * Translates between key codes, which name a place on the keyboard, and the characters found
 * there. Two tables link the codes to the kernel's key numbers and to Qt's keys, and a Layout asks
 * libxkbcommon what those keys type. One shared Keyboard holds the user's layout and an American
 * one. It reads the user's layout when first asked and again after an X event has marked it stale,
 * so callers ask it each time instead of keeping an answer.
 */
#include "platform/ui/keyboard_qt.h"

#include "platform/base/letters.h"
#include "platform/ui/event.h"
#include "platform/ui/x11.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QKeyEvent>
#include <algorithm>
#include <memory>
#include <xcb/xcb.h>
#include <xkbcommon/xkbcommon-x11.h>

#include <X11/extensions/XKB.h> // last: these define short words as macros
#include <X11/extensions/XKBproto.h>

namespace platform {

namespace {

// None of the tables here gives this code.
constexpr uint16_t kUnknownKey = 127;
constexpr xkb_keycode_t kFirstKeyOfX = 8; // X counts the kernel's keys from here

struct PhysicalKey {
    uint8_t kernel; // its number in the kernel
    uint8_t code;
};

// The order matters to keyOf, which takes the first match within a level. On an American layout
// "/" lies on kernel keys 53 and 98, and the row for 53 comes first, so the answer is 44 and not
// 75 of the number pad.
constexpr PhysicalKey kCharacterKeys[] = {
    {2, 18},
    {3, 19},
    {4, 20},
    {5, 21},
    {6, 23},
    {7, 22},
    {8, 26},
    {9, 28},
    {10, 25},
    {11, 29},
    {12, 27},
    {13, 24},
    {16, 12},
    {17, 13},
    {18, 14},
    {19, 15},
    {20, 17},
    {21, 16},
    {22, 32},
    {23, 34},
    {24, 31},
    {25, 35},
    {26, 33},
    {27, 30},
    {30, 0},
    {31, 1},
    {32, 2},
    {33, 3},
    {34, 5},
    {35, 4},
    {36, 38},
    {37, 40},
    {38, 37},
    {39, 41},
    {40, 39},
    {41, 50},
    {43, 42},
    {44, 6},
    {45, 7},
    {46, 8},
    {47, 9},
    {48, 11},
    {49, 45},
    {50, 46},
    {51, 43},
    {52, 47},
    {53, 44},
    {57, 49},
    {86, 10},
    {55, 67},
    {71, 89},
    {72, 91},
    {73, 92},
    {74, 78},
    {75, 86},
    {76, 87},
    {77, 88},
    {78, 69},
    {79, 83},
    {80, 84},
    {81, 85},
    {82, 82},
    {83, 65},
    {98, 75},
    {117, 81},
};

struct NamedKey {
    Qt::Key key;
    uint16_t code;
};

// keyCodeOf searches this before it looks at scan codes. Several Qt keys may share a code: Tab and
// Backtab both give 48.
constexpr NamedKey kNamedKeys[] = {
    {Qt::Key_Return, kKeyReturn},
    {Qt::Key_Enter, kKeyEnter},
    {Qt::Key_Tab, kKeyTab},
    {Qt::Key_Backtab, kKeyTab},
    {Qt::Key_Space, kKeySpace},
    {Qt::Key_Backspace, kKeyDelete},
    {Qt::Key_Escape, kKeyEscape},
    {Qt::Key_Control, 55},
    {Qt::Key_Shift, 56},
    {Qt::Key_CapsLock, kKeyCapsLock},
    {Qt::Key_Alt, 58},
    {Qt::Key_Meta, 59},
    {Qt::Key_Super_L, 59},
    {Qt::Key_Super_R, 62},
    {Qt::Key_AltGr, 61},
    {Qt::Key_NumLock, kKeyClear},
    {Qt::Key_Clear, kKeyClear},
    {Qt::Key_VolumeUp, kKeyVolumeUp},
    {Qt::Key_VolumeDown, kKeyVolumeDown},
    {Qt::Key_VolumeMute, kKeyMute},
    {Qt::Key_Menu, kKeyMenu},
    {Qt::Key_Insert, kKeyHelp},
    {Qt::Key_Help, kKeyHelp},
    {Qt::Key_Home, kKeyHome},
    {Qt::Key_PageUp, kKeyPageUp},
    {Qt::Key_Delete, kKeyForwardDelete},
    {Qt::Key_End, kKeyEnd},
    {Qt::Key_PageDown, kKeyPageDown},
    {Qt::Key_Left, kKeyLeft},
    {Qt::Key_Right, kKeyRight},
    {Qt::Key_Down, kKeyDown},
    {Qt::Key_Up, kKeyUp},
};

template<class T, void (*release)(T*)>
struct Released {
    void operator()(T* object) const { release(object); }
};
using Context = std::unique_ptr<xkb_context, Released<xkb_context, xkb_context_unref>>;
using Keymap = std::unique_ptr<xkb_keymap, Released<xkb_keymap, xkb_keymap_unref>>;
using State = std::unique_ptr<xkb_state, Released<xkb_state, xkb_state_unref>>;

// What the keys of one layout type.
class Layout {
public:
    Layout() = default;
    Layout(Keymap keymap, xkb_layout_index_t group);

    char16_t character(xkb_keycode_t key, uint32_t modifiers) const;
    std::optional<uint16_t> keyOf(char16_t character) const;
    bool hasLatinLetters() const { return keyOf(u'a').has_value(); }

private:
    // Must stay ahead of m_state, whose initializer reads it.
    Keymap m_keymap;
    State m_state;
    xkb_layout_index_t m_group = 0;
};

// A null keymap is allowed: the state is then null too, character() gives 0 and keyOf() nothing.
Layout::Layout(Keymap keymap, xkb_layout_index_t group)
    : m_keymap(std::move(keymap)), m_state(m_keymap ? xkb_state_new(m_keymap.get()) : nullptr), m_group(group)
{
}

// Sets the whole state anew on each call, so nothing is left over from the last one. Ctrl is not
// passed on, since libxkbcommon would turn Ctrl+A into the control character 1 instead of a
// letter.
char16_t Layout::character(xkb_keycode_t key, uint32_t modifiers) const
{
    if (!m_state)
        return 0;
    // A modifier's bit depends on the keymap, so it is looked up by name. One that the keymap
    // lacks adds no bit.
    const auto mask = [this](const char* name) {
        const xkb_mod_index_t index = xkb_keymap_mod_get_index(m_keymap.get(), name);
        return index == XKB_MOD_INVALID ? 0 : xkb_mod_mask_t(1) << index;
    };
    const xkb_mod_mask_t shift = modifiers & kShift ? mask(XKB_MOD_NAME_SHIFT) : 0;
    const xkb_mod_mask_t lock = modifiers & kCapsLock ? mask(XKB_MOD_NAME_CAPS) : 0;
    xkb_state_update_mask(m_state.get(), shift, 0, lock, 0, 0, m_group);
    const uint32_t character = xkb_state_key_get_utf32(m_state.get(), key);
    // What needs two UTF-16 units, such as U+1F600, doesn't fit and counts as no character.
    return character <= 0xFFFF ? char16_t(character) : 0;
}

std::optional<uint16_t> Layout::keyOf(char16_t character) const
{
    if (!m_keymap)
        return std::nullopt;
    // Levels are the outer loop, so a key that types the character with fewer modifiers tends to
    // win. On an American layout "a" turns up at level 0 and "A" at level 1, both with code 0.
    for (xkb_level_index_t level = 0; level < 4; ++level)
        for (const PhysicalKey& key : kCharacterKeys) {
            const xkb_keysym_t* symbols = nullptr;
            const int count =
                xkb_keymap_key_get_syms_by_level(m_keymap.get(), key.kernel + kFirstKeyOfX, m_group, level, &symbols);
            // The count is 0 where a key has no such level. Keys that give several symbols at once
            // are passed over.
            if (count == 1 && xkb_keysym_to_utf32(symbols[0]) == character)
                return key.code;
        }
    return std::nullopt;
}

// The user's layout, read again after the X server has told of a change; without a server the one that the system's
// settings name.
class Keyboard : public QAbstractNativeEventFilter {
public:
    static Keyboard& shared();

    const Layout& layout();
    // The first call may read the layout anew; the second then returns the same one.
    const Layout& layoutForShortcuts() { return layout().hasLatinLetters() ? layout() : m_american; }

private:
    Keyboard();
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override;
    Layout read();

    Context m_context{xkb_context_new(XKB_CONTEXT_NO_FLAGS)};
    xcb_connection_t* m_x = nullptr;
    uint8_t m_first_event = 0;
    // Cleared by nativeEventFilter, set by layout().
    bool m_is_read = false;
    xkb_layout_index_t m_group = 0; // of the layouts that the user can switch between
    Layout m_layout;
    Layout m_american;
};

// Never deleted, so the event filter stays valid until the process ends. The first call installs
// that filter in qGuiApp, which must exist by then if there is an X server.
Keyboard& Keyboard::shared()
{
    static Keyboard& keyboard = *new Keyboard;
    return keyboard;
}

Keyboard::Keyboard()
{
    const xkb_rule_names american = {.rules = "evdev", .model = "pc105", .layout = "us", .variant = "", .options = ""};
    m_american = Layout(Keymap(xkb_keymap_new_from_names(m_context.get(), &american, XKB_KEYMAP_COMPILE_NO_FLAGS)), 0);
    xcb_connection_t* const x = x11Connection();
    if (x && xkb_x11_setup_xkb_extension(x, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                 XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, &m_first_event, nullptr)) {
        m_x = x;
        qGuiApp->installNativeEventFilter(this);
    }
}

bool Keyboard::nativeEventFilter(const QByteArray&, void* message, qintptr*)
{
    const auto* const event = static_cast<const xkbStateNotify*>(message);
    // The top bit only marks events sent by another client. All events of the XKB extension share
    // one number and differ in xkbType.
    if ((event->type & 0x7F) != m_first_event)
        return false;
    // Shift and the other modifiers are told in this way, too.
    if (event->xkbType != XkbStateNotify || event->group != m_group)
        m_is_read = false;
    return false;
}

const Layout& Keyboard::layout()
{
    if (!m_is_read)
        m_layout = read();
    // Set even if reading failed, so an empty layout stays until the next change. Shortcuts then
    // use the American one, as an empty layout has no Latin letters.
    m_is_read = true;
    return m_layout;
}

Layout Keyboard::read()
{
    // Null names stand for libxkbcommon's defaults, which its XKB_DEFAULT environment variables
    // can change.
    if (!m_x)
        return Layout(Keymap(xkb_keymap_new_from_names(m_context.get(), nullptr, XKB_KEYMAP_COMPILE_NO_FLAGS)), 0);
    const int32_t device = xkb_x11_get_core_keyboard_device_id(m_x);
    Keymap keymap(xkb_x11_keymap_new_from_device(m_context.get(), m_x, device, XKB_KEYMAP_COMPILE_NO_FLAGS));
    // Serves only to learn the active group; the Layout makes a state of its own. This has to come
    // before the keymap is moved away.
    const State state(keymap ? xkb_x11_state_new_from_device(keymap.get(), m_x, device) : nullptr);
    m_group = state ? xkb_state_serialize_layout(state.get(), XKB_STATE_LAYOUT_EFFECTIVE) : 0;
    return Layout(std::move(keymap), m_group);
}

// Code 0 has kernel number 30 and so gives 38. Keys outside the character table, such as Return,
// give nothing.
std::optional<xkb_keycode_t> keyOfX(uint16_t key_code)
{
    const auto* const key = std::find_if(std::begin(kCharacterKeys), std::end(kCharacterKeys),
        [key_code](const PhysicalKey& key) { return key.code == key_code; });
    return key == std::end(kCharacterKeys) ? std::nullopt : std::optional(key->kernel + kFirstKeyOfX);
}

} // namespace

bool isModifierKey(uint16_t key_code)
{
    // Takes in the codes that kNamedKeys gives for Control, Shift, Caps Lock, Alt, AltGr, Meta and
    // Super.
    return key_code >= 55 && key_code <= 63;
}

bool isFunctionKey(uint16_t key_code)
{
    return std::find(std::begin(kFunctionKeys), std::end(kFunctionKeys), key_code) != std::end(kFunctionKeys);
}

// With Ctrl on a Russian layout, code 8 becomes X key 54 and is looked up in the American layout,
// which gives "c".
char16_t characterOfKey(uint16_t key_code, uint32_t modifiers)
{
    const std::optional<xkb_keycode_t> key = keyOfX(key_code);
    if (!key)
        return 0;
    Keyboard& keyboard = Keyboard::shared();
    const bool is_shortcut = modifiers & (kCtrl | kAlt);
    return (is_shortcut ? keyboard.layoutForShortcuts() : keyboard.layout()).character(*key, modifiers);
}

std::optional<uint16_t> keyOfCharacter(char16_t character)
{
    // Not the layout for shortcuts: on a Russian layout "c" has no key here.
    return Keyboard::shared().layout().keyOf(character);
}

// Tries names, then function keys, then the place of the key, and last its character. So 7 on the
// number pad is 89 while it types a digit, but 115 when Qt reports it as Home.
uint16_t keyCodeOf(const QKeyEvent& event)
{
    const int key = event.key();
    for (const NamedKey& named : kNamedKeys)
        if (named.key == key)
            return named.code;
    // The table ends at F20, so F21 goes on to the scan codes.
    if (key >= Qt::Key_F1 && key < Qt::Key_F1 + int(std::size(kFunctionKeys)))
        return kFunctionKeys[key - Qt::Key_F1];
    for (const PhysicalKey& physical : kCharacterKeys)
        if (physical.kernel + kFirstKeyOfX == event.nativeScanCode())
            return physical.code;
    // Not from a keyboard: an input method or a test.
    return key > 0 && key <= 0xFFFF ? keyOfCharacter(smallLetter(char16_t(key))).value_or(kUnknownKey) : kUnknownKey;
}

bool hasCapsLock(const QKeyEvent& event)
{
    // Qt's own modifiers have no flag for Caps Lock. An event made without native data has 0 here
    // and gives false.
    return event.nativeModifiers() & XCB_MOD_MASK_LOCK;
}

} // namespace platform
