#pragma once

#include <cstddef>
#include <functional>
#include <string>

// Runs a part of a test in a process of its own that sees a volume mounted on the folder it is given. Skips the test
// where the system doesn't let us mount one.
void OnVolume(const std::function<bool(const std::string& folder)>& mount,
    const std::function<void(const std::string& folder)>& body);

// An empty one of this size; of 0 bytes it has no limit, and tells that it has 0 of 0 blocks.
void OnSmallVolume(size_t byte_count, const std::function<void(const std::string& folder)>& body);
