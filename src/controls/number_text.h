#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {
class TextField;
}

// Numbers in text fields. They are written with a point, whatever the desktop's language is.

std::string LNumberToText(double value); // no more digits than it needs

int32_t LTextToInt(std::string_view text); // the number that it begins with, 0 without one
int32_t LNumberToInt(double value);        // cut; the nearest there is when it is too large

// From now on only what can become a number can be typed.
void LTakeNumbersOnly(platform::TextField& field);
bool LTakesNumbersOnly(const platform::TextField& field);
