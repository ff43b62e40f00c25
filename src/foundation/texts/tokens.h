#pragma once

#include <string>
#include <string_view>
#include <vector>

// Takes the next blank-separated word off the front of text, with the blanks behind it.
std::string LTakeToken(std::string_view& text);

// Moves text past the first occurrence of pattern, or to its end and answers false.
bool LAdvancePast(std::string_view& text, std::string_view pattern);

// Takes everything before the first of the delimiters off the front of text, or all of it.
std::string_view LTakeUntilAny(std::string_view& text, std::string_view delimiters);

// The fields of one line of comma-separated values; a quoted field may hold commas, and quotes written twice.
std::vector<std::string> LSplitCsvLine(std::string_view line);

// The arguments of a command line: a backslash keeps a blank, quotes keep several.
std::vector<std::string> LSplitCommandLine(std::string_view line);
