#pragma once

#include <memory>
#include <string>
#include <vector>

// Stands in for the part of the desktop that darkens the screen and sends the computer to sleep, on a bus of its own.
// To be made before the application.
class ScreenSaver {
public:
    ScreenSaver();
    ~ScreenSaver();

    std::vector<std::string> Inhibited() const; // the reasons why the screen stays on now

private:
    class Service;
    std::unique_ptr<Service> m_service;
};
