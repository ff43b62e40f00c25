/*
 * Checks how native windows and panels take the keyboard, which level they float on and who gets a
 * typed key. Each test asks for the shared application first, before it creates a window.
 */
#include "windows/native_window.h"

#include "platform/ui/application.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/text_field.h"
#include "support/desktop.h"
#include "windows/window.h"

#include <gtest/gtest.h>

namespace {

using namespace platform;

constexpr Rect kPlace{100, 100, 200, 100};

TEST(NativeWindow, TakesNoKeyboardWhileItIsDisabled)
{
    Application::shared();
    const auto window = std::make_shared<LNativeWindow>(kPlace, unsigned(kTitled));
    // A panel without a border is included because it has to take the keyboard like a titled
    // window until it is disabled.
    const auto bare_panel = std::make_shared<LNativePanel>(kPlace, unsigned(kBorderless));
    for (Window* const native : {static_cast<Window*>(window.get()), static_cast<Window*>(bare_panel.get())}) {
        EXPECT_TRUE(native->canBecomeKey());
        LSetNativeWindowEnabled(native, false);
        EXPECT_FALSE(native->canBecomeKey());
        EXPECT_FALSE(native->canBecomeMain());
        // This value outranks the disabled state, for being the key window as well as for being
        // the main one.
        native->setValue(LAssocAlwaysKeyWindowKey, 1);
        EXPECT_TRUE(native->canBecomeKey());
        EXPECT_TRUE(native->canBecomeMain());
    }
}

TEST(NativeWindow, APanelThatNoLongerClosesByItselfStillFloats)
{
    Application::shared();
    const auto panel = std::make_shared<LNativePanel>(kPlace, unsigned(kTitled));
    panel->setAutoCloseOnFocusLost(true);
    EXPECT_EQ(panel->level(), WindowLevel::PopUpMenu);
    // Closing by itself had raised the panel to the level of popup menus. Turning that off leads
    // to the floating level, not to the normal one.
    panel->setAutoCloseOnFocusLost(false);
    EXPECT_EQ(panel->level(), WindowLevel::Floating);
}

TEST(NativeWindow, APanelFloatsOnWhenItIsBroughtToTheFront)
{
    Application::shared();
    for (const bool top_most : {false, true}) {
        const auto panel = std::make_shared<LNativePanel>(kPlace, unsigned(kTitled));
        panel->setContentView(std::make_shared<View>());
        panel->setLevel(WindowLevel::Floating);
        panel->setIsTopMost(top_most);
        LBringViewWindowToFront(panel->contentView());
        // Bringing a panel to the front ends its topmost state, and with it the raised level. A
        // panel that merely floats keeps its level.
        EXPECT_EQ(panel->level(), top_most ? WindowLevel::Normal : WindowLevel::Floating);
        EXPECT_FALSE(panel->isTopMost());
        EXPECT_TRUE(panel->isKey());
        panel->close();
    }
}

TEST(NativeWindow, WhatIsTypedIntoATextOfAPanelIsNotForTheMenu)
{
    Application::shared();
    int heard_by_menu = 0;
    Application::shared().setMenuKeyHandler([&](const Event&) { return ++heard_by_menu; });
    const auto panel = std::make_shared<LNativePanel>(kPlace, unsigned(kTitled));
    const auto content = std::make_shared<View>();
    const auto field = std::make_shared<TextField>(Rect{0, 0, 100, 21});
    content->addSubview(field);
    panel->setContentView(content);
    panel->makeKeyAndOrderFront();
    // No text has the focus yet, so the key is offered to the menu and the count becomes 1.
    desktop::pressKey(*panel, *keyOfCharacter('q'), kCtrl);
    EXPECT_EQ(heard_by_menu, 1);
    panel->makeFirstResponder(field.get());
    desktop::pressKey(*panel, *keyOfCharacter('q'), kCtrl);
    // With the field focused the same key goes to the text, and the count stays at 1.
    EXPECT_EQ(heard_by_menu, 1);
    panel->close();
    // The handler refers to a local counter, so it must be taken out before the test returns.
    Application::shared().setMenuKeyHandler(nullptr);
}

} // namespace
