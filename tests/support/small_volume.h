#pragma once

#include <cstddef>
#include <functional>
#include <string>

// Runs a part of a test in a process of its own that sees a volume of this size mounted on the folder it is given.
// Skips the test where the system doesn't let us mount one.
void OnSmallVolume(size_t byte_count, const std::function<void(const std::string& folder)>& body);
