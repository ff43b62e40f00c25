#pragma once

#include <sys/types.h>
#include <vector>

// An X server with a window manager, for this process and those that it starts.
class OwnDesktop {
public:
    OwnDesktop();
    ~OwnDesktop();
    void ChangeWindowManager(const std::vector<const char*>& command); // without one: to none
    OwnDesktop(const OwnDesktop&) = delete;
    OwnDesktop& operator=(const OwnDesktop&) = delete;

private:
    void StartWindowManager(const std::vector<const char*>& command);

    std::vector<pid_t> m_children;
};
