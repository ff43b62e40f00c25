#pragma once

class LWindow;

// When the window is larger than its screen, it becomes as large as that, and its controls are scrolled. The row of
// buttons at its lower edge stays in sight.
void LScrollControls(LWindow& window);
