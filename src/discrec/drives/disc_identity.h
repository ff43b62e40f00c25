#pragma once

#include "platform/optical/disc_state.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

// Tells one disc from another: by their tracks, and by how their data begin, where file systems keep the label, the
// size and the time of their making. Blank discs are all alike.
struct DiscIdentity {
    std::vector<int64_t> track_lengths; // blocks
    size_t beginning = 0;
    bool has_whole_beginning = false; // else something of it couldn't be read

    bool operator==(const DiscIdentity&) const = default;
};

// Reads a megabyte. For a thread that may wait for a drive.
DiscIdentity IdentifyDisc(const std::string& device, const platform::DiscState& disc);

// While a disc is read to its end, the computer may sleep, and wake with another one in the drive. To be made before,
// and asked afterwards.
class DiscBeingRead {
public:
    explicit DiscBeingRead(std::string device) : m_device(std::move(device)), m_identity(Identify()) {}

    // Why not all that was read is from one disc; null when it is.
    const char* FindChange() const;

private:
    std::optional<DiscIdentity> Identify() const; // none while the drive doesn't answer

    std::string m_device;
    std::optional<DiscIdentity> m_identity;
};

// A disc that is used like a memory stick changes whenever it is put in, its files are looked at, or it is taken out:
// its UDF and NTFS note the time, its FAT that it is in use, and its ext4 both. Whoever compares blocks to recognise a
// disc leaves these notes out.
void ForgetLastUse(std::span<uint8_t> blocks);
