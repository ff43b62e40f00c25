#pragma once

#include <string>

namespace platform {
class View;
}

// When the program fails, a report stays in the folder "Logs". Only where the build names a page for bugs is the person
// asked about it, and nothing goes there before "Report Bug" is pressed.

void InstallCrashHandling(bool asks_person); // at the very start

// Of the main window. The first asks whether the run before has crashed.
void CheckPreviousRunEnded(platform::View* parent);
void RemoveRunMarker(); // at an end that was asked for

void RunCrashHandler(const std::string& report); // all that the process does that a failed one has started

// For the page of bugs, percent-encoded: memory, processors and graphics cards.
std::string BuildSystemInfoData();
