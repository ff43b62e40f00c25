#pragma once

#include <string>
#include <vector>

namespace platform {
class Window;
}

// The tests of this folder run in an X server of their own, with a window manager. Others judge what it shows: xprop
// and xwininfo; others use it: xdotool and wmctrl.

void changeWindowManager(const std::vector<const char*>& command); // which is openbox at first

std::string idOf(const platform::Window& window); // as those programs want it
// Of another program's window. xdotool's own search fails when any window closes meanwhile.
std::string idOf(const std::string& title);

// Runs a program that asks the server or its window manager, and handles what comes of it here.
std::string ask(const std::string& shell_line);

// Waits until the program's answer contains the text.
bool comesToSay(const std::string& shell_line, const std::string& text);

// Waits until the window manager has given the keyboard to the window.
bool hasKeyboard(const platform::Window& window);
