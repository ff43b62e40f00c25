#pragma once

#include "platform/base/descriptor.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace platform {

// Why a drive refused a command, in its own numbers.
struct SenseData {
    uint8_t key = 0; // 2 not ready, 3 the medium, 4 the drive, 5 the command, 6 something has changed
    uint8_t asc = 0;
    uint8_t ascq = 0;

    bool isNoDisc() const { return key == 2 && asc == 0x3a; }
    bool isBecomingReady() const { return key == 2 && asc == 4 && ascq != 3; }
    bool isMediumChanged() const { return key == 6; }
    bool isRefused() const { return key == 5; }
    bool isOfAnotherKind() const { return key == 5 && asc == 0x64; } // than data, in a data track: no scratch
};

// Commands for a drive, whoever else has it open: a mounted disc stays mounted.
class ScsiDevice {
public:
    bool open(const std::string& device);
    bool openToControl(const std::string& device); // also for what the system keeps from those who only read
    bool openAlone(const std::string& device);     // false while another program writes to the disc
    // The same, but others may use the drive, too. For what is asked unbidden: even a harmless question can spoil a CD
    // or DVD that is being written.
    bool openUnlessWritten(const std::string& device);
    bool isOpen() const { return bool(m_descriptor); }

    // Receives as many bytes as the drive has to say, up to what fits. False with the reason in sense(); a drive that
    // says nothing at all leaves a key of 0.
    bool receive(std::span<const uint8_t> command, std::span<uint8_t> answer, size_t& received, int seconds = 10);
    std::vector<uint8_t> receive(std::span<const uint8_t> command, size_t most, int seconds = 10); // empty on failure
    bool execute(std::span<const uint8_t> command, int seconds = 10);

    const SenseData& sense() const { return m_sense; }

    // Waits until the disc can be used; false when there is none or the drive does not get ready.
    bool waitUntilReady(int seconds);

private:
    bool transfer(std::span<const uint8_t> command, int direction, void* data, size_t size, size_t& moved, int seconds);

    Descriptor m_descriptor;
    SenseData m_sense;
};

} // namespace platform
