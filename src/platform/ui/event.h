#pragma once

#include "platform/graphics/geometry.h"

#include <cstdint>
#include <memory>
#include <string>

namespace platform {

class Window;

// The modifier keys as accelerator tables write them. Ctrl is Command, Alt is Option, and the logo key is Control.
enum Modifier : uint32_t {
    kCtrl = 0x10000,
    kShift = 0x20000,
    kCapsLock = 0x40000,
    kAlt = 0x80000,
    kLogoKey = 0x100000,
};

enum class EventType {
    LeftMouseDown,
    LeftMouseUp,
    RightMouseDown,
    RightMouseUp,
    OtherMouseDown,
    OtherMouseUp,
    MouseMoved,
    LeftMouseDragged,
    RightMouseDragged,
    OtherMouseDragged,
    MouseEntered,
    MouseExited,
    Magnify, // two fingers on a touch pad
    ScrollWheel,
    KeyDown,
    KeyUp,
    FlagsChanged,
};

enum class MouseButton { Left, Right, Middle };

struct Event {
    EventType type = EventType::MouseMoved;
    std::shared_ptr<Window> window;
    uint32_t modifiers = 0;

    // Where the pointer is: in points from the top left of the window's content view, and on the screen.
    Point location;
    Point screenLocation;
    int clickCount = 0;
    // A wheel's notches (up and left are positive), or points when a touch pad scrolls precisely.
    double deltaX = 0;
    double deltaY = 0;
    bool precise = false;
    double magnification = 0; // by which what is seen is to grow: 0.1 makes it a tenth larger

    uint16_t keyCode = 0; // see keyboard.h
    std::string text;     // what the key types, in UTF-8
    bool isRepeat = false;

    bool isMouse() const { return type <= EventType::ScrollWheel; }
    bool isKey() const { return !isMouse(); }
};

} // namespace platform
