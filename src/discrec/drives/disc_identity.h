#pragma once

#include "platform/optical/disc_state.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Tells one disc from another: by their tracks, and by how their data begin, where file systems keep the label, the
// size and the time of their making. Blank discs are all alike.
struct DiscIdentity {
    std::vector<int64_t> track_lengths; // blocks
    size_t beginning = 0;

    bool operator==(const DiscIdentity&) const = default;
};

// Reads a megabyte. For a thread that may wait for a drive.
DiscIdentity IdentifyDisc(const std::string& device, const platform::DiscState& disc);

// A disc that is used like a memory stick changes whenever it is put in, its files are looked at, or it is taken out:
// its UDF notes the time, and its FAT that it is in use. Whoever compares blocks to recognise a disc leaves these notes
// out.
void ForgetLastUse(std::span<uint8_t> blocks);
