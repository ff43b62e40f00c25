/*
 * Translates the text alignments of the window classes into those of the platform, one overload
 * for each direction.
 */
#pragma once

#include "platform/ui/label.h"
#include "windows/window_controls.h"

inline platform::Alignment LToPlatform(LStaticTextFormat::Align align)
{
    switch (align) {
    case LStaticTextFormat::Align::Centre:
        return platform::Alignment::Center;
    case LStaticTextFormat::Align::Right:
        return platform::Alignment::Right;
    case LStaticTextFormat::Align::Left:
        break;
    }
    /* Left arrives here through its break, as would a value outside the enumeration. Without a
       default label, compilers can warn when an enumerator is added but not handled. */
    return platform::Alignment::Left;
}

inline platform::VerticalAlignment LToPlatform(LStaticTextFormat::VerticalAlign align)
{
    switch (align) {
    case LStaticTextFormat::VerticalAlign::Centre:
        return platform::VerticalAlignment::Center;
    case LStaticTextFormat::VerticalAlign::Bottom:
        return platform::VerticalAlignment::Bottom;
    case LStaticTextFormat::VerticalAlign::Top:
        break;
    }
    return platform::VerticalAlignment::Top;
}
