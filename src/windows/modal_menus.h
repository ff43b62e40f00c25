#pragma once

// Around every modal run: the menu bar takes no commands meanwhile. Runs may be nested.
void LDisableMenusForModal();
void LEnableMenusAfterModal();

bool LMenusAreDisabled();
