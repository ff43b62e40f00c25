#include "platform/base/memory.h"

#include <algorithm>
#include <fstream>
#include <optional>
#include <string>
#include <sys/resource.h>
#include <unistd.h>

namespace platform {

namespace {

const uint64_t kPageSize = sysconf(_SC_PAGESIZE);

// The number behind a name in files like /proc/meminfo, or the first one of a file when the name is empty. None when
// it isn't there, and none for the word "max" of an unlimited control group.
std::optional<uint64_t> numberIn(const std::string& path, const std::string& name = "")
{
    std::ifstream file(path);
    std::string word;
    while (!name.empty() && file >> word && word != name) {
    }
    uint64_t number;
    if (file >> number)
        return number;
    return std::nullopt;
}

uint64_t memoryInfo(const char* name)
{
    return numberIn("/proc/meminfo", name).value_or(0) * 1024;
}

// The two generations of control groups name the same facts differently.
struct ControlGroupFiles {
    const char* controllers; // as /proc/self/cgroup names them
    std::string root;
    const char* limit;
    const char* used;
    const char* reclaimable;
};

const ControlGroupFiles kControlGroups[] = {
    {"", "/sys/fs/cgroup", "/memory.max", "/memory.current", "inactive_file"},
    {"memory", "/sys/fs/cgroup/memory", "/memory.limit_in_bytes", "/memory.usage_in_bytes", "total_inactive_file"},
};

// What one group still lets its processes take; what it uses includes cached files, which it gives up when needed.
uint64_t leftInGroup(const ControlGroupFiles& files, const std::string& folder)
{
    const std::optional<uint64_t> limit = numberIn(folder + files.limit);
    if (!limit)
        return ~uint64_t(0);
    const uint64_t used = numberIn(folder + files.used).value_or(0);
    const uint64_t reclaimable = numberIn(folder + "/memory.stat", files.reclaimable).value_or(0);
    const uint64_t needed = used - std::min(used, reclaimable);
    return *limit - std::min(*limit, needed);
}

// Every group above ours limits us too. A container may see itself at the root whatever its path says.
uint64_t leftInControlGroups()
{
    uint64_t left = ~uint64_t(0);
    std::ifstream groups("/proc/self/cgroup");
    for (std::string line; std::getline(groups, line);) {
        const size_t controllers = line.find(':') + 1;
        const size_t path = line.find(':', controllers) + 1;
        if (controllers == 0 || path == 0)
            continue;
        for (const ControlGroupFiles& files : kControlGroups) {
            if (line.substr(controllers, path - 1 - controllers) != files.controllers)
                continue;
            for (std::string group = line.substr(path);; group.resize(group.rfind('/'))) {
                left = std::min(left, leftInGroup(files, files.root + group));
                if (group.empty())
                    break;
            }
        }
    }
    return left;
}

} // namespace

uint64_t installedMemory()
{
    return memoryInfo("MemTotal:");
}

uint64_t freeMemory()
{
    return memoryInfo("MemFree:");
}

uint64_t availableMemory()
{
    return std::min(memoryInfo("MemAvailable:"), leftInControlGroups());
}

uint64_t processSize()
{
    return numberIn("/proc/self/statm").value_or(0) * kPageSize;
}

uint64_t dataLimit()
{
    rlimit limit;
    return getrlimit(RLIMIT_DATA, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY ? ~uint64_t(0) : limit.rlim_cur;
}

} // namespace platform
