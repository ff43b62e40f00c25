#pragma once

#include <memory>
#include <string>
#include <vector>

// Stands in for what desktops offer on the person's bus: a screen saver, a power manager, GNOME's session and
// notifications. To be made before the application, which looks for the bus when it starts.
class DesktopSession {
public:
    DesktopSession();
    ~DesktopSession();

    // What is held up now and why, such as "screen: Playing a film" and "session 4: Burning a disc".
    std::vector<std::string> Inhibited() const;

    int TimesKeptAwake() const; // two where it could have slept in between

    const std::vector<std::string>& Notified() const; // the texts that the person was shown

private:
    class Service;
    std::unique_ptr<Service> m_service;
};
