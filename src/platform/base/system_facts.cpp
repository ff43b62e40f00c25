#include "platform/base/system_facts.h"

#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>
#include <sys/utsname.h>

namespace platform {

namespace fs = std::filesystem;

static std::string readFile(const fs::path& path)
{
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
}

// What follows the key in the first line that begins with it.
static std::string valueInFile(const char* path, std::string_view key)
{
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with(key))
            return line.substr(key.size());
    }
    return "";
}

SystemVersion systemVersion()
{
    const std::string text = valueInFile("/etc/os-release", "VERSION_ID=");
    SystemVersion version;
    std::sscanf(text.c_str() + text.starts_with('"'), "%d.%d.%d", &version.major, &version.minor, &version.bugfix);
    return version;
}

std::chrono::duration<double> timeAsleep()
{
    const auto now = [](clockid_t clock) {
        timespec time = {};
        clock_gettime(clock, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    };
    return now(CLOCK_BOOTTIME) - now(CLOCK_MONOTONIC);
}

uint32_t computerNumber()
{
    utsname computer = {};
    uname(&computer);
    return uint32_t(
        std::hash<std::string>()(readFile("/etc/machine-id") + computer.nodename)); // copied ones share that
}

std::string processorName()
{
    const std::string value = valueInFile("/proc/cpuinfo", "model name");
    const size_t start = value.find_first_not_of("\t: ");
    return start == std::string::npos ? "" : value.substr(start);
}

// From the list of PCI devices: a line for each vendor, and below it an indented one for each device.
static std::string pciName(const std::string& vendor, const std::string& device)
{
    for (const char* path : {"/usr/share/misc/pci.ids", "/usr/share/hwdata/pci.ids"}) {
        std::ifstream list(path);
        std::string vendor_name;
        for (std::string line; std::getline(list, line);) {
            if (line.starts_with(vendor + "  "))
                vendor_name = line.substr(vendor.size() + 2);
            else if (!vendor_name.empty() && line.starts_with("\t" + device + "  "))
                return vendor_name + " " + line.substr(device.size() + 3);
            else if (!vendor_name.empty() && !line.starts_with('\t'))
                break;
        }
    }
    return "PCI device " + vendor + ":" + device;
}

std::vector<std::string> graphicsCardNames()
{
    // Each file holds one number such as 0x8086 and a line feed.
    const auto number = [](const fs::path& path) {
        const std::string text = readFile(path);
        return text.size() < 6 ? "" : text.substr(2, 4);
    };
    std::vector<std::string> names;
    std::error_code no_pci;
    for (const fs::directory_entry& device : fs::directory_iterator("/sys/bus/pci/devices", no_pci)) {
        constexpr std::string_view kDisplay = "0x03";
        if (readFile(device.path() / "class").starts_with(kDisplay))
            names.push_back(pciName(number(device.path() / "vendor"), number(device.path() / "device")));
    }
    return names;
}

bool isProcessRunning(std::string_view name)
{
    // "17 (name) S ...": the system keeps only the first 15 bytes of the name. Z has ended, but its parent hasn't
    // asked.
    constexpr size_t kLongestName = 15;
    std::error_code ended;
    for (const fs::directory_entry& process : fs::directory_iterator("/proc", ended)) {
        const std::string status = readFile(process.path() / "stat");
        const size_t open = status.find('(');
        const size_t close = status.rfind(')');
        if (open == std::string::npos || close == std::string::npos || status.compare(close, 3, ") Z") == 0 ||
            status.substr(open + 1, close - open - 1) != name.substr(0, kLongestName))
            continue;
        if (name.size() <= kLongestName)
            return true;
        const std::string command = readFile(process.path() / "cmdline");
        if (fs::path(command.c_str()).filename() == name)
            return true;
    }
    return false;
}

bool isWorkedIn(const std::string& folder)
{
    std::error_code ended;
    for (const fs::directory_entry& process : fs::directory_iterator("/proc", ended)) {
        std::error_code hidden;
        if (fs::read_symlink(process.path() / "cwd", hidden).string().starts_with(folder) ||
            readFile(process.path() / "cmdline").find(folder) != std::string::npos)
            return true;
    }
    return false;
}

size_t countOpenFiles(int process)
{
    size_t count = 0;
    std::error_code hidden;
    for (const fs::directory_entry& file :
        fs::directory_iterator(fs::path("/proc") / std::to_string(process) / "fd", hidden)) {
        std::error_code closed;
        const std::string path = fs::read_symlink(file.path(), closed).string(); // "socket:[17]" has none
        count += path.starts_with('/') && !path.starts_with("/dev/") && !path.starts_with("/memfd:");
    }
    return count;
}

} // namespace platform
