#pragma once

#include <functional>
#include <string>

namespace platform {
class View;
}

// Opens one of the program's help pages in the browser, or says over the view's window that there is none.
void ShowHelpPage(platform::View* owner, const std::string& page);

// For LSetOpeningFailed: tells it over the window that the person is looking at.
void LTellOpeningFailed(const std::string& address);

// Where a page is that isn't installed with the program; an empty address when it is nowhere.
void LSetOnlineHelp(std::function<std::string(const std::string& page)> find_address);
