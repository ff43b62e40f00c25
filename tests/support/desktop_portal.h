#pragma once

#include <memory>

// Stands in for the desktop's portal, on a bus of its own, and tells whether the user prefers dark windows. To be made
// before the application starts.
class DesktopPortal {
public:
    explicit DesktopPortal(bool prefers_dark);
    ~DesktopPortal();

    void Prefer(bool dark);

private:
    class Service;
    std::unique_ptr<Service> m_service;
};
