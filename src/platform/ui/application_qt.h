#pragma once

// For this folder only.

#include "platform/ui/application.h"

#include <QApplication>
#include <vector>

namespace platform {

// What the application knows of its windows and modal runs. Main thread.
struct Desktop {
    static Desktop& shared();

    std::vector<Window*> windows; // visible ones, the front one first
    std::weak_ptr<Window> key;
    std::weak_ptr<Window> main;
    std::vector<std::weak_ptr<Window>> waiting; // visible for the program, to appear when the loop runs next
    std::vector<std::shared_ptr<ModalSession>> sessions;
    std::vector<std::weak_ptr<ApplicationObserver>> observers;
    std::function<bool()> maySessionEnd;
    bool isActive = false;
    Token leaving;
    bool hasUserLeft = false; // for another program
    bool isTerminating = false;
    int exitCode = 0;

    void show(Window& window);
    void hide(Window& window); // gives the keyboard to another one
    void letAppear();
    void setKey(Window* window);
    void focusChanged(QWindow* window);
    void setActive(bool active);
    bool isUserElsewhere() const;
    void scaleChanged(); // in the desktop's settings
};

// Handles what is waiting, or waits until something comes or the time is up.
bool runOnceInDesktop(uint32_t milliseconds);

} // namespace platform
