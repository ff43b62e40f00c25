#pragma once

#include <string>

// What a shell line prints. For the programs that judge our results; a line that fails makes the test fail.
std::string OutputOf(const std::string& shell_line);
