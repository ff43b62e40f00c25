#pragma once

#include <sys/types.h>
#include <vector>

// An X server with a window manager, for this process and those that it starts.
class OwnDesktop {
public:
    OwnDesktop();
    ~OwnDesktop();
    OwnDesktop(const OwnDesktop&) = delete;
    OwnDesktop& operator=(const OwnDesktop&) = delete;

private:
    std::vector<pid_t> m_children;
};
