#pragma once

#include <string>
#include <vector>

// How the program was started: its arguments, its path first. What was dealt with at the start can be taken out, so
// that nobody takes it for more.
void LSetProgramArguments(std::vector<std::string> arguments);
const std::vector<std::string>& LGetProgramArguments();
void LRemoveProgramArgument(size_t index);

// Not by the person, but at a time that the program had set itself.
void LSetScheduledLaunch();
bool LIsScheduledLaunch();
