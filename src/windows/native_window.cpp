/*
 * Decides which native windows may take the keyboard and who gets their keys. The mark under
 * LAssocAlwaysKeyWindowKey overrides every other condition for becoming key or main. While the
 * window itself is the first responder, its keys go to the content view's handler instead of the
 * base class, provided that view is an LViewBase.
 */
#include "windows/native_window.h"

#include "platform/ui/application.h"
#include "platform/ui/field_editor.h"
#include "windows/view_base.h"

#include <algorithm>

using platform::Event;
using platform::Window;
using platform::WindowLevel;

namespace {

// Without a focus the window's own key handler gets the keys. Otherwise it has had them: the content view lies on their
// way up.
LViewBase* KeyView(const Window& window)
{
    return window.firstResponder() == &window ? dynamic_cast<LViewBase*>(window.contentView()) : nullptr;
}

bool IsAlwaysKey(const Window& window)
{
    return window.value(LAssocAlwaysKeyWindowKey) != 0;
}

} // namespace

bool LNativeWindow::canBecomeKey() const
{
    return IsAlwaysKey(*this) || (m_enabled && Window::canBecomeKey());
}

bool LNativeWindow::canBecomeMain() const
{
    return IsAlwaysKey(*this) || (m_enabled && Window::canBecomeMain());
}

bool LNativeWindow::keyDown(const Event& event)
{
    LViewBase* const view = KeyView(*this);
    return view ? view->handleKeyDown(event) : Window::keyDown(event);
}

bool LNativeWindow::keyUp(const Event& event)
{
    LViewBase* const view = KeyView(*this);
    return view ? view->handleKeyUp(event) : Window::keyUp(event);
}

void LNativePanel::setAutoCloseOnFocusLost(bool auto_close)
{
    // Without this, a second call with true would store PopUpMenu as the level to return to.
    if (auto_close == m_auto_close)
        return;
    m_auto_close = auto_close;
    // A panel that stood lower than Floating comes back at Floating, a higher one at its own
    // level.
    if (auto_close)
        m_level_before = std::max(level(), WindowLevel::Floating);
    setLevel(auto_close ? WindowLevel::PopUpMenu : m_level_before);
}

bool LNativePanel::worksWhenModal() const
{
    // A parent is asked for first, because without a modal run modalWindow() may be null and would
    // equal a missing parent.
    return m_auto_close || (parentWindow() && parentWindow() == platform::Application::shared().modalWindow());
}

bool LNativePanel::leavesShortcutsToMenu() const
{
    return !dynamic_cast<platform::TextEditing*>(firstResponder());
}

bool LNativePanel::canBecomeKey() const
{
    // A panel with neither a title nor a resizable frame may become key without the base class
    // being asked.
    const bool is_bare = !(style() & (platform::kTitled | platform::kResizable));
    return IsAlwaysKey(*this) || (m_enabled && (is_bare || Panel::canBecomeKey()));
}

bool LNativePanel::canBecomeMain() const
{
    return IsAlwaysKey(*this) || Panel::canBecomeMain();
}

bool LNativePanel::keyDown(const Event& event)
{
    LViewBase* const view = KeyView(*this);
    return view ? view->handleKeyDown(event) : Panel::keyDown(event);
}

bool LNativePanel::keyUp(const Event& event)
{
    LViewBase* const view = KeyView(*this);
    return view ? view->handleKeyUp(event) : Panel::keyUp(event);
}

bool LIsNativeWindowEnabled(const Window* window)
{
    if (const auto* panel = dynamic_cast<const LNativePanel*>(window))
        return panel->enabled();
    const auto* const plain = dynamic_cast<const LNativeWindow*>(window);
    // Windows of other classes count as enabled, and so does null.
    return !plain || plain->enabled();
}

// Does nothing for null or for a window of another class.
void LSetNativeWindowEnabled(Window* window, bool enabled)
{
    if (auto* panel = dynamic_cast<LNativePanel*>(window))
        panel->setEnabled(enabled);
    else if (auto* plain = dynamic_cast<LNativeWindow*>(window))
        plain->setEnabled(enabled);
}
