#include "platform/optical/drives.h"

#include "platform/base/descriptor.h"
#include "platform/base/volumes.h"
#include "platform/optical/disc_state.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <iterator>
#include <memory>
#include <sstream>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

namespace platform {

static constexpr int kCdMajor = 11; // the device number of every /dev/srN begins with it

static std::string readFact(const std::string& path)
{
    Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    char text[1024];
    ssize_t length = file ? read(file.number(), text, sizeof text) : 0;
    std::string fact(text, std::max<ssize_t>(0, length));
    fact.erase(fact.find_last_not_of(" \n") + 1);
    return fact;
}

// That of the drive, which the system has asked for when it was plugged in, or of the USB device that it is.
static std::string readSerial(const std::string& facts)
{
    constexpr size_t kPageHeader = 4;
    std::string page = readFact(facts + "vpd_pg80");
    for (std::string serial : {page.erase(0, kPageHeader), readFact(facts + "../../../../serial")}) {
        std::erase_if(serial, [](char c) { return c <= ' '; });
        if (!serial.empty())
            return serial;
    }
    return {};
}

// ".../usb1/1-2/1-2:1.0/host6/target6:0:0/6:0:0:0" without the 6, which counts what was ever plugged in.
static std::string findPlace(const std::string& facts)
{
    const std::unique_ptr<char, void (*)(void*)> path(realpath(facts.c_str(), nullptr), free);
    const std::string place = path ? path.get() : "", address = place.substr(place.rfind('/') + 1);
    return place.substr(0, place.find("/host")) + address.substr(std::min(address.find(':'), address.size()));
}

// The system's table has a column for each drive.
static std::vector<std::string> readRow(const std::string& table, const std::string& name)
{
    const size_t start = table.find("\n" + name + ":");
    if (start == std::string::npos)
        return {};
    const size_t cells = start + name.size() + 2;
    std::istringstream row(table.substr(cells, table.find('\n', cells) - cells));
    return {std::istream_iterator<std::string>(row), {}};
}

// False where it isn't known. The system gives drives that it couldn't ask no abilities, and speed 1.
static bool onlyReads(const std::string& table, const std::string& name)
{
    const std::vector<std::string> names = readRow(table, "drive name"), speeds = readRow(table, "drive speed"),
                                   writers = readRow(table, "Can write CD-R");
    const size_t column = std::ranges::find(names, name) - names.begin();
    return column < std::min(speeds.size(), writers.size()) && writers[column] == "0" && speeds[column] != "1";
}

std::vector<OpticalDrive> opticalDrives()
{
    std::vector<int> numbers;
    if (std::unique_ptr<DIR, int (*)(DIR*)> folder{opendir("/sys/block"), closedir})
        while (const dirent* entry = readdir(folder.get())) {
            std::string name = entry->d_name;
            if (name.starts_with("sr") && name.size() > 2 && std::all_of(name.begin() + 2, name.end(), isdigit))
                numbers.push_back(atoi(name.c_str() + 2));
        }
    std::sort(numbers.begin(), numbers.end());

    const std::string abilities = readFact("/proc/sys/dev/cdrom/info");
    std::vector<OpticalDrive> drives;
    for (int number : numbers) {
        std::string name = "sr" + std::to_string(number), facts = "/sys/block/" + name + "/device/";
        drives.push_back({number, "/dev/" + name, readFact(facts + "vendor"), readFact(facts + "model"),
            readSerial(facts), findPlace(facts), onlyReads(abilities, name)});
    }
    return drives;
}

// The drive's list of all kinds of discs that it knows.
DriveAbilities askDriveAbilities(const std::string& device)
{
    DriveAbilities abilities;
    ScsiDevice drive;
    if (!drive.openUnlessWritten(device))
        return abilities;
    std::vector<uint8_t> answer = drive.receive(std::array<uint8_t, 10>{0x46, 2, 0, 0, 0, 0, 0, 0, 252}, 252);
    for (size_t at = 12; at + 4 <= answer.size(); at += 4) {
        auto profile = DiscProfile(answer[at] << 8 | answer[at + 1]);
        abilities.writesDvd |= profile == DiscProfile::dvdR || profile == DiscProfile::dvdPlusR;
        abilities.writesBluRay |= profile == DiscProfile::bdR;
    }
    return abilities;
}

std::string opticalDriveOf(const std::string& path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? opticalDriveOf(deviceOf(path, status.st_dev)) : std::string();
}

std::string opticalDriveOf(uint64_t device)
{
    return major(device) == kCdMajor ? "/dev/sr" + std::to_string(minor(device)) : std::string();
}

} // namespace platform
