#pragma once

#include <cstdint>
#include <string>

// Durations and positions as people read them; hours are never left out.
std::string LFormatTimeHMS(int64_t milliseconds);        // 1:02:03, cut
std::string LFormatTimeHMSTenths(int64_t milliseconds);  // 1:02:03.9, rounded
std::string LFormatTimeHMSMillis(int64_t milliseconds);  // 1:02:03.999
std::string LFormatTimeHMSRounded(int64_t milliseconds); // 1:02:04
