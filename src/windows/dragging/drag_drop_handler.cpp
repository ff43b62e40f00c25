/*
 * Registers a handler with the content view of one window at a time, and on detaching leaves a
 * handler that has replaced it alone.
 */
#include "windows/dragging/drag_drop_handler.h"

#include "windows/window.h"

void LDragDropHandler::Attach(LWindow* window)
{
    Detach();
    if (!window || !window->ContentView())
        return;
    m_view = window->ContentView()->shared<LViewBase>();
    window->ContentView()->setDragDropHandler(this);
}

void LDragDropHandler::Detach()
{
    if (const auto view = m_view.lock(); view && view->dragDropHandler() == this)
        view->setDragDropHandler(nullptr);
    m_view.reset();
}
