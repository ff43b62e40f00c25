#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Numbers. All of them read and write the same digits whatever the desktop's language is.
int64_t LStringToInt64(std::string_view text); // blanks, a sign, digits; saturates; 0 without digits
double LStringToDouble(std::string_view text);
uint32_t LParseHex(std::string_view text);
std::string LIntToText(int32_t value, int base = 10); // 8, 10 or 16
std::string LUInt64ToText(uint64_t value, int base = 10);

std::string LStrToLower(std::string_view text);             // A to Z only
int LCompareNoCase(std::string_view a, std::string_view b); // A to Z only; below, equal to or above 0
std::string TrimSpaces(std::string_view text);

// Keeps the beginning and the end, "..." between them; max_chars characters at the most.
std::string LEllipsizeMiddle(std::string_view text, size_t max_chars);

// "&Open && go" becomes "Open & go".
std::string LStripMnemonic(std::string_view text);

// A text to stand between double quotes in a line for the shell. Programs that we start ourselves get a list of
// arguments and need none of this.
std::string LEscapeQuotesForShell(std::string_view text);

// A text as HTML: special characters as entities, line breaks as <br> and blank lines as <p>.
std::string LTextAsHtml(std::string_view text);
