#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace platform {
class TextField;
}

// Numbers in text fields. They are written with a point, whatever the desktop's language is.

constexpr int kAnyDecimals = -1;

std::string LNumberToText(double value, int decimals = kAnyDecimals); // no more digits than it needs, or that many

int32_t LTextToInt(std::string_view text); // the number that it begins with, 0 without one
int32_t LNumberToInt(double value);        // cut; the nearest there is when it is too large

// From now on only what can become a number can be typed, and the other texts that the field knows.
void LTakeNumbersOnly(platform::TextField& field, int decimals = kAnyDecimals,
    std::function<bool(std::string_view text)> knows = {});
bool LTakesNumbersOnly(const platform::TextField& field);
