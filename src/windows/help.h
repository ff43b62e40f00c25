#pragma once

#include <string>

namespace platform {
class View;
}

// Opens one of the program's help pages in the browser, or says over the view's window that there is none.
void ShowHelpPage(platform::View* owner, const std::string& page);
