#pragma once

#include <string_view>

// In a run that a script has started nobody can answer, so no question opens a window: message boxes write their text
// to standard error and answer as if they had been closed, other dialogs count as cancelled, and tasks run without a
// progress window. For the whole process.
void LSetUnattended(bool unattended);
bool LIsUnattended();

// What a window would have shown.
void LTellUnattended(std::string_view caption, std::string_view text);
