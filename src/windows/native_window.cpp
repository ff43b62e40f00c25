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
LCocoaViewBase* KeyView(const Window& window)
{
    return window.firstResponder() == &window ? dynamic_cast<LCocoaViewBase*>(window.contentView()) : nullptr;
}

bool IsAlwaysKey(const Window& window)
{
    return window.value(LAssocAlwaysKeyWindowKey) != 0;
}

} // namespace

bool LCocoaWindowImpl::canBecomeKey() const
{
    return IsAlwaysKey(*this) || (m_enabled && Window::canBecomeKey());
}

bool LCocoaWindowImpl::canBecomeMain() const
{
    return IsAlwaysKey(*this) || (m_enabled && Window::canBecomeMain());
}

bool LCocoaWindowImpl::keyDown(const Event& event)
{
    LCocoaViewBase* const view = KeyView(*this);
    return view ? view->handleKeyDown(event) : Window::keyDown(event);
}

bool LCocoaWindowImpl::keyUp(const Event& event)
{
    LCocoaViewBase* const view = KeyView(*this);
    return view ? view->handleKeyUp(event) : Window::keyUp(event);
}

void LCocoaPanelImpl::setAutoCloseOnFocusLost(bool auto_close)
{
    if (auto_close == m_auto_close)
        return;
    m_auto_close = auto_close;
    if (auto_close)
        m_level_before = std::max(level(), WindowLevel::Floating);
    setLevel(auto_close ? WindowLevel::PopUpMenu : m_level_before);
}

bool LCocoaPanelImpl::worksWhenModal() const
{
    return m_auto_close || (parentWindow() && parentWindow() == platform::Application::shared().modalWindow());
}

bool LCocoaPanelImpl::leavesShortcutsToMenu() const
{
    return !dynamic_cast<platform::TextEditing*>(firstResponder());
}

bool LCocoaPanelImpl::canBecomeKey() const
{
    const bool is_bare = !(style() & (platform::kTitled | platform::kResizable));
    return IsAlwaysKey(*this) || (m_enabled && (is_bare || Panel::canBecomeKey()));
}

bool LCocoaPanelImpl::canBecomeMain() const
{
    return IsAlwaysKey(*this) || Panel::canBecomeMain();
}

bool LCocoaPanelImpl::keyDown(const Event& event)
{
    LCocoaViewBase* const view = KeyView(*this);
    return view ? view->handleKeyDown(event) : Panel::keyDown(event);
}

bool LCocoaPanelImpl::keyUp(const Event& event)
{
    LCocoaViewBase* const view = KeyView(*this);
    return view ? view->handleKeyUp(event) : Panel::keyUp(event);
}

bool LIsNativeWindowEnabled(const Window* window)
{
    if (const auto* panel = dynamic_cast<const LCocoaPanelImpl*>(window))
        return panel->enabled();
    const auto* const plain = dynamic_cast<const LCocoaWindowImpl*>(window);
    return !plain || plain->enabled();
}

void LSetNativeWindowEnabled(Window* window, bool enabled)
{
    if (auto* panel = dynamic_cast<LCocoaPanelImpl*>(window))
        panel->setEnabled(enabled);
    else if (auto* plain = dynamic_cast<LCocoaWindowImpl*>(window))
        plain->setEnabled(enabled);
}
