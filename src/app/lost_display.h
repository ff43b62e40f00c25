#pragma once

// From now on the program doesn't end with its display as long as a disc is written. That is finished, unless somebody
// asks to give it up with Ctrl+C or `kill`.
void FinishDiscWithoutDisplay();
