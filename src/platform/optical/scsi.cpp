#include "platform/optical/scsi.h"

#include "platform/optical/tray.h"

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <scsi/sg.h>
#include <sys/ioctl.h>
#include <thread>
#include <unistd.h>

namespace platform {

bool ScsiDevice::open(const std::string& device)
{
    m_descriptor = Descriptor(::open(device.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    return isOpen();
}

bool ScsiDevice::openToControl(const std::string& device)
{
    m_descriptor = Descriptor(::open(device.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC));
    return isOpen();
}

bool ScsiDevice::openAlone(const std::string& device)
{
    // The system looks at new discs in the same way, but only for moments, or until they have spun up.
    constexpr int kAttempts = 30, kAttemptsAtNewDisc = 450;
    constexpr std::chrono::milliseconds kBetween{100};
    const auto isSystemLooking = [] { return access("/run/udev/queue", F_OK) == 0; };
    for (int attempt = 1;; attempt++) {
        m_descriptor = Descriptor(::open(device.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC | O_EXCL));
        if (isOpen() || errno != EBUSY)
            return isOpen();
        if (attempt >= (isSystemLooking() ? kAttemptsAtNewDisc : kAttempts))
            break;
        std::this_thread::sleep_for(kBetween);
    }
    errno = EBUSY;
    return false;
}

bool ScsiDevice::openUnlessWritten(const std::string& device)
{
    const auto isMounted = [&device] { return !discMountPoint(device).empty(); }; // which takes a drive alone, too
    if (!isMounted() && !openAlone(device) && errno == EBUSY && !isMounted()) {
        errno = EBUSY;
        return false;
    }
    m_descriptor.reset(); // at once: the desktop may be mounting a disc that was just put in
    return open(device);
}

bool ScsiDevice::transfer(
    std::span<const uint8_t> command, int direction, void* data, size_t size, size_t& moved, int seconds)
{
    uint8_t sense[32] = {};
    sg_io_hdr request = {};
    request.interface_id = 'S';
    request.dxfer_direction = direction;
    request.cmdp = const_cast<uint8_t*>(command.data());
    request.cmd_len = command.size();
    request.dxferp = data;
    request.dxfer_len = size;
    request.sbp = sense;
    request.mx_sb_len = sizeof sense;
    request.timeout = seconds * 1000;

    m_sense = {};
    moved = 0;
    if (ioctl(m_descriptor.number(), SG_IO, &request) != 0)
        return false;
    bool is_descriptor_format = (sense[0] & 0x7e) == 0x72;
    if (request.sb_len_wr >= 4 && is_descriptor_format)
        m_sense = {uint8_t(sense[1] & 0xf), sense[2], sense[3]};
    else if (request.sb_len_wr >= 14)
        m_sense = {uint8_t(sense[2] & 0xf), sense[12], sense[13]};
    if (request.status || request.host_status)
        return false;
    moved = size - std::min<size_t>(size, std::max(0, request.resid));
    return true;
}

bool ScsiDevice::receive(std::span<const uint8_t> command, std::span<uint8_t> answer, size_t& received, int seconds)
{
    return transfer(command, SG_DXFER_FROM_DEV, answer.data(), answer.size(), received, seconds);
}

std::vector<uint8_t> ScsiDevice::receive(std::span<const uint8_t> command, size_t most, int seconds)
{
    std::vector<uint8_t> answer(most);
    size_t received = 0;
    answer.resize(receive(command, answer, received, seconds) ? received : 0);
    return answer;
}

bool ScsiDevice::execute(std::span<const uint8_t> command, int seconds)
{
    size_t moved;
    return transfer(command, SG_DXFER_NONE, nullptr, 0, moved, seconds);
}

bool ScsiDevice::waitUntilReady(int seconds)
{
    constexpr uint8_t kTestUnitReady[6] = {};
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    while (!execute(kTestUnitReady)) {
        if (!m_sense.isBecomingReady() && !m_sense.isMediumChanged())
            return false;
        if (std::chrono::steady_clock::now() >= end)
            return false;
        if (!m_sense.isMediumChanged())
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return true;
}

} // namespace platform
