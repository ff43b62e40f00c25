#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// A position or a length: in frames of a source, or in milliseconds for people.
using LSoundTime = int64_t;

LSoundTime LSamplesToMs(LSoundTime frames, int32_t sample_rate); // both answer 0 without a rate
LSoundTime LMsToSamples(LSoundTime milliseconds, int32_t sample_rate);

// Durations and positions as people read them; hours are never left out.
std::string LFormatTimeHMS(LSoundTime milliseconds);        // 1:02:03, cut
std::string LFormatTimeHMSTenths(LSoundTime milliseconds);  // 1:02:03.9, rounded
std::string LFormatTimeHMSMillis(LSoundTime milliseconds);  // 1:02:03.999
std::string LFormatTimeHMSRounded(LSoundTime milliseconds); // 1:02:04

// As people write them: 1:02:03.5, 90 (seconds), -0:30. What is neither digit, sign nor point is skipped; a third colon
// counts as a point.
LSoundTime LParseTime(std::string_view text);
