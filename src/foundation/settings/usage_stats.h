#pragma once

#include <string_view>

// Kept in the settings: how often something was done, and what failed last.
void IncrementUsageStat(std::string_view name);
void SetLastFailure(std::string_view what, std::string_view reason);
