#pragma once

#include "platform/ui/window.h"

#include <memory>

// A native window with a value other than 0 under this key always takes the keyboard, whatever its state.
inline const platform::Key LAssocAlwaysKeyWindowKey;

// The native window of an LWindow. While it is disabled it takes no keyboard.
class LNativeWindow : public platform::Window {
public:
    using platform::Window::Window;

    bool enabled() const { return m_enabled; }
    void setEnabled(bool enabled) { m_enabled = enabled; }

    bool canBecomeKey() const override;
    bool canBecomeMain() const override;
    bool keyDown(const platform::Event& event) override;
    bool keyUp(const platform::Event& event) override;

private:
    bool m_enabled = true;
};

// The same for panels: small windows that belong to others. What is typed into their texts never reaches the menu bar.
class LNativePanel : public platform::Panel {
public:
    using platform::Panel::Panel;

    bool enabled() const { return m_enabled; }
    void setEnabled(bool enabled) { m_enabled = enabled; }

    // Stands above everything else, for panels that close as soon as the user turns elsewhere.
    bool isAutoCloseOnFocusLost() const { return m_auto_close; }
    void setAutoCloseOnFocusLost(bool auto_close);

    // Marked by whoever gives the panel a level above the others; it loses both when it is brought to the front.
    bool isTopMost() const { return m_top_most; }
    void setIsTopMost(bool top_most) { m_top_most = top_most; }

    bool worksWhenModal() const override;
    bool leavesShortcutsToMenu() const override;
    bool canBecomeKey() const override;
    bool canBecomeMain() const override;
    bool keyDown(const platform::Event& event) override;
    bool keyUp(const platform::Event& event) override;

private:
    platform::WindowLevel m_level_before = platform::WindowLevel::Floating;
    bool m_enabled = true;
    bool m_auto_close = false;
    bool m_top_most = false;
};

// Of either class.
bool LIsNativeWindowEnabled(const platform::Window* window);
void LSetNativeWindowEnabled(platform::Window* window, bool enabled);
