#pragma once

namespace platform {
class View;
}

// What the program asks people about itself, and the pages with which it thanks them. Each needs LMayAsk, and a page
// opens only with a click.

void RunClosePrompts(); // once the main window has gone and the run is counted

// When the desktop ends while the program runs, there is no time for the page of thanks. Then the program starts at the
// next login and offers it.
void PutOffThanksPage();
void ShowThanksPageAfterLogin(platform::View* parent);
