#pragma once

#include <string>

// Opens one of the program's help pages in the browser; false when there is no such page.
bool ShowHelpPage(const std::string& page);
