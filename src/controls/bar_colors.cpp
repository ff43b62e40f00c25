/*
 * Derives the colours of painted controls from those of the desktop, so that they fit light and
 * dark settings alike. Solid colours are mixed from two desktop colours; the states of a control
 * are translucent veils instead, to be painted over whatever ground is there.
 */
#include "controls/bar_colors.h"

#include "platform/graphics/desktop.h"

using platform::Color;

namespace {

// So much of the other colour, in percent.
LGuiColor Mix(Color color, Color other, int percent)
{
    // Whole-number steps from one channel to the other: from 200 to 0 at 20 percent gives 200 - 40
    // = 160.
    const auto mix = [percent](int from, int to) { return uint8_t(from + (to - from) * percent / 100); };
    return {mix(color.red, other.red), mix(color.green, other.green), mix(color.blue, other.blue)};
}

LGuiColor Veil(Color color, int percent)
{
    // 8 percent gives an alpha of 20, since the fraction is dropped.
    color.alpha = uint8_t(255 * percent / 100);
    return {color};
}

} // namespace

LGuiColor LListGround()
{
    constexpr Color kCream = {0xf8, 0xf3, 0xf0};
    const Color list = platform::desktopColors().list;
    // The green channel alone stands for the brightness; a dark list keeps the desktop's colour.
    return {list.green > 127 ? kCream : list};
}

LBarColors::LBarColors()
{
    const platform::DesktopColors desktop = platform::desktopColors();
    const bool is_dark = desktop.window.green < 128;
    ground = {desktop.window};
    // Goes towards white in both cases, but by much less on a dark ground, where a little white
    // already stands out.
    raised = Mix(desktop.window, {255, 255, 255}, is_dark ? 7 : 65);
    line = Mix(desktop.window, desktop.windowText, 20);
    text = {desktop.windowText};
    disabledText = {desktop.disabledText};
    hover = Veil(desktop.windowText, 8);
    pressed = Veil(desktop.windowText, 16);
    checked = Veil(kAccentColor, is_dark ? 35 : 20);
}
