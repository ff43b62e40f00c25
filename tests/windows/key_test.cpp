/*
 * Checks the way of a key from the keyboard to a handler or a command, and the names that menus
 * show for it. A key is one number: a capital letter, digit or special key combined with bits for
 * the modifiers. Keys records what a window passes on, while the last test asks the window
 * directly to translate keys with a table of shortcuts. Typed characters are kept apart from keys,
 * so "a" is typed by the key 'A'.
 */
#include "windows/key.h"

#include "support/comma_locale.h"
#include "support/desktop.h"
#include "windows/content_view.h"
#include "windows/key_handler.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

namespace {

using namespace platform;
using testing::ElementsAre;

TEST(Key, NamesItselfAsMenusDo)
{
    TestWindow needs_an_application;
    struct Case {
        uint32_t key;
        const char* text;
    };
    // Shift disappears into the character where it makes another one, so Shift and 1 read "!", but
    // stays visible with letters. Modifiers have a fixed order, whatever the order in the code.
    for (const Case& c : std::vector<Case>{
             {0, ""},
             {kCtrl | 'S', "Ctrl+S"},
             {kCtrl | kShift | 'S', "Ctrl+Shift+S"},
             {kCtrl | kShift | '1', "Ctrl+!"},
             {kCtrl | ' ', "Ctrl+Space"},
             {kCtrl, "Ctrl"},
             {LSpecialKey(kKeyReturn), "Return"},
             {LSpecialKey(kKeyCapsLock), "Caps Lock"},
             {LFunctionKey(13), "F13"},
             {kAlt | kCtrl | LSpecialKey(kKeyUp), "Ctrl+Alt+Up"},
             {LSpecialKey(200), "Unknown"},
         })
        EXPECT_EQ(LKey(c.key).GetShortcutText(), c.text);
}

TEST(Key, KnowsWhetherItNeedsShift)
{
    TestWindow needs_an_application;
    EXPECT_TRUE(LKey('A').shift);
    EXPECT_FALSE(LKey('a').shift);
    // With the second argument, a capital letter no longer implies Shift.
    EXPECT_FALSE(LKey('A', true).shift);
    EXPECT_TRUE(LKey('!').shift);
    EXPECT_FALSE(LKey('1').shift);
}

class Keys : public LKeyHandler {
public:
    std::vector<uint32_t> down;
    std::vector<uint32_t> repeated;
    std::vector<uint32_t> up;
    std::string typed;
    // The answer to OnKeyDown: true means that the key is used up and the window must not act on
    // it.
    bool takes = false;

    bool OnKeyDown(LKey key) override
    {
        down.push_back(key.key);
        return takes;
    }
    bool OnKeyRepeat(LKey key) override
    {
        repeated.push_back(key.key);
        return false;
    }
    bool OnKeyUp(LKey key) override
    {
        up.push_back(key.key);
        return false;
    }
    bool OnChar(char character) override
    {
        typed += character;
        return true;
    }
};

TEST(Key, ReachesTheWindowsHandlerOnce)
{
    TestWindow window;
    window.Open();
    Keys keys;
    keys.Attach(&window);
    platform::Window& native = *window.GetNativeWindow();
    desktop::type(native, "aB");
    EXPECT_EQ(keys.typed, "aB");
    // Shift is part of the key that goes down but not of the one that comes up.
    EXPECT_THAT(keys.down, ElementsAre('A', kShift | 'B'));
    EXPECT_THAT(keys.up, ElementsAre('A', 'B'));

    keys.down.clear();
    desktop::pressKey(native, *keyOfCharacter('s'), kCtrl);
    EXPECT_THAT(keys.down, ElementsAre(kCtrl | 'S'));
    EXPECT_EQ(keys.typed, "aB") << "a shortcut types nothing";

    // A key that is held comes up once.
    keys.up.clear();
    // Key 0 is the one that types "a". Pressing it and repeating it twice adds three letters to
    // "aB", but only the two repeats reach OnKeyRepeat.
    desktop::holdKey(native, 0);
    desktop::repeatKey(native, 0);
    desktop::repeatKey(native, 0);
    EXPECT_THAT(keys.up, ElementsAre());
    desktop::letGoOfKey(native, 0);
    EXPECT_THAT(keys.repeated, ElementsAre('A', 'A'));
    EXPECT_THAT(keys.up, ElementsAre('A'));
    EXPECT_EQ(keys.typed, "aBaaa");

    // Accents and control characters, too; not what has no place in a char.
    keys.typed.clear();
    desktop::type(native, "\u00E9\u0416");
    desktop::pressKey(native, kKeyReturn);
    // U+00E9 fits in one byte and arrives as E9, U+0416 doesn't and is dropped, and Return types a
    // carriage return.
    EXPECT_EQ(keys.typed, "\xE9\r");

    // Who takes Escape keeps the window open.
    keys.takes = true;
    desktop::pressKey(native, kKeyEscape);
    EXPECT_TRUE(window.IsAlive());

    Keys second;
    // A view has room for one handler and refuses a second until the first is detached.
    EXPECT_FALSE(window.ContentView()->setKeyHandler(&second));
    keys.Detach();
    EXPECT_TRUE(window.ContentView()->setKeyHandler(&second));
    // The second handler is destroyed before the window, which must not keep a pointer to it.
    window.ContentView()->setKeyHandler(nullptr);
}

TEST(Key, ShortcutsWithAnIWorkInTurkish)
{
    TestWindow window;
    window.Open();
    Keys keys;
    keys.Attach(&window);
    const CommaLocale turkish("tr_TR"); // after the application, which takes the language of the desktop
    if (!turkish.IsSet())
        GTEST_SKIP() << "this system doesn't know Turkish";
    // Turkish pairs "i" with a dotted capital, so changing case by the rules of the language would
    // miss the 'I' that shortcuts are written with.
    desktop::pressKey(*window.GetNativeWindow(), *keyOfCharacter('i'), kCtrl);
    EXPECT_THAT(keys.down, ElementsAre(kCtrl | 'I'));
    EXPECT_EQ(LKey(kCtrl | 'I').GetShortcutText(), "Ctrl+I");
}

TEST(Key, FindsItsCommand)
{
    TestWindow window;
    window.Open();
    // The entry with kKeyDelete is met by the forward delete key, even without Ctrl, and not by
    // Backspace.
    const LAccelerator table[] = {
        {LKey(kCtrl | 'S'), 10}, {LKey(kCtrl | LSpecialKey(kKeyDelete)), 11}, {LKey(kCtrl | 'Q'), 12}};
    struct Case {
        uint32_t key;
        int32_t command; // 0: none
    };
    // 'pref' and 'hido' aren't in the table: the window knows these shortcuts by itself.
    for (const Case& c : std::vector<Case>{
             {kCtrl | 'S', 10},
             {kCtrl | 'T', 0},
             {LSpecialKey(kKeyDelete), 0}, // Backspace
             {LSpecialKey(kKeyForwardDelete), 11},
             {kCtrl | 'Q', 12},
             {kCtrl | 'W', 0}, // closes the window, below
             {kCtrl | ',', 'pref'},
             {kAlt | kCtrl | 'H', 'hido'},
             {LSpecialKey(kKeyEscape), 0},
         }) {
        window.commands.clear();
        // Left out of the loop because the window would be gone for the cases after it; it comes
        // last instead.
        if (c.key == (kCtrl | 'W'))
            continue;
        EXPECT_EQ(window.TranslateAccelerator(c.key, table), c.command != 0);
        EXPECT_EQ(window.commands, c.command ? std::vector{c.command} : std::vector<int32_t>()) << std::hex << c.key;
    }
    // An empty table shows that help and closing don't depend on a window's own shortcuts.
    EXPECT_TRUE(window.TranslateAccelerator(kShift | kCtrl | '/', {}));
    EXPECT_EQ(window.Count("help"), 1);
    EXPECT_TRUE(window.TranslateAccelerator(kCtrl | 'W', {}));
    EXPECT_FALSE(window.IsAlive());
}

} // namespace
