#include "windows/key_handler.h"

#include "windows/content_view.h"
#include "windows/window.h"

void LKeyHandler::Attach(LWindow* window)
{
    Attach(window->ContentView());
}

void LKeyHandler::Attach(LViewBase* view)
{
    if (view && view->setKeyHandler(this))
        m_view = view->shared<LViewBase>();
}

void LKeyHandler::Detach()
{
    if (const auto view = m_view.lock())
        view->setKeyHandler(nullptr);
    m_view.reset();
}
