#pragma once

#include <string_view>

// A line for whoever has started the program. The names of files in it may hold control characters: scripts get them as
// they are, a terminal would obey them and gets "?".
void LPrintError(std::string_view text);
