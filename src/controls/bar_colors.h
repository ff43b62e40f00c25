#pragma once

#include "painting/gui_color.h"

// The program's own colour, for what is chosen or has the keyboard.
inline constexpr LGuiColor kAccentColor{122, 106, 230};

// Of the lists of the program's own things; a warmer white where that of the desktop is light.
LGuiColor LListGround();

// What the controls that the library paints are drawn with, on light desktops and on dark ones.
struct LBarColors {
    LBarColors();

    LGuiColor ground;
    LGuiColor raised; // what stands in front
    LGuiColor line;
    LGuiColor text;
    LGuiColor disabledText;
    LGuiColor hover; // these are laid over the ground
    LGuiColor pressed;
    LGuiColor checked;
};
