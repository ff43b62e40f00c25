#pragma once

#include "platform/ui/event.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <iosfwd>
#include <map>
#include <string>
#include <vector>

namespace platform {
class View;
class Window;

// For the messages of failed tests.
void PrintTo(const Point& point, std::ostream* out);
void PrintTo(const Rect& rect, std::ostream* out);
} // namespace platform

// Input as the desktop sends it, for tests of windows: it takes the whole way through the event loop. Positions are in
// points of the window's content, or of a view.
namespace desktop {

enum class Button { Left, Right };

void press(platform::Window& window, platform::Point at, Button button = Button::Left, uint32_t modifiers = 0);
void moveTo(platform::Window& window, platform::Point at); // drags while a button is down
void enter(platform::Window& window, platform::Point at);  // the pointer is there without having moved
void release(platform::Window& window, platform::Point at, Button button = Button::Left, uint32_t modifiers = 0);
void click(platform::Window& window, platform::Point at, Button button = Button::Left, uint32_t modifiers = 0);
void click(platform::View& view); // in its middle
void doubleClick(platform::Window& window, platform::Point at);
void clickAgain(platform::Window& next, platform::Point at); // the first click of the two has opened this window
void turnWheel(platform::Window& window, platform::Point at, double notches);   // up is positive
void pinch(platform::Window& window, platform::Point at, double magnification); // on a touch pad; 1 doubles the size

void type(platform::Window& window, const std::string& text);
void pressKey(platform::Window& window, uint16_t key_code, uint32_t modifiers = 0);
void holdKey(platform::Window& window, uint16_t key_code, uint32_t modifiers = 0);   // goes down only
void repeatKey(platform::Window& window, uint16_t key_code, uint32_t modifiers = 0); // is held and types again
void letGoOfKey(platform::Window& window, uint16_t key_code, uint32_t modifiers = 0);
void giveBackKey(uint16_t key_code); // as an input method does that has no use for it

// Files of another program are dragged to a point and dropped there; false when nobody takes them.
bool dropFiles(platform::Window& window, platform::Point at, const std::vector<std::string>& paths);
bool dropData(platform::Window& window, platform::Point at, const std::string& type, const std::string& bytes);
bool dropData(platform::Window& window, platform::Point at, const std::map<std::string, std::string>& bytes_by_type);
void holdFileOver(
    platform::Window& window, platform::Point at, const std::string& path, const std::function<void()>& meanwhile);
// Over these places, and away again: how often the window asked the other program for its files.
int dragFileAndCountQuestions(
    platform::Window& window, const std::vector<platform::Point>& places, const std::string& path);

// The user asks to close the window, with its button or from the keyboard.
void requestClose(platform::Window& window);

// As a window manager does that lays windows out itself, whatever they want.
void imposeSize(platform::Window& window, int width, int height);
void dragTo(platform::Window& window, int x, int y); // pixels of the desktop

uint64_t nativeId(const platform::Window& window); // for programs that look at the desktop from outside

// Handles events until the condition holds. False when it doesn't in this time, which a busy machine may need.
bool waitUntil(const std::function<bool()>& condition, std::chrono::seconds patience = std::chrono::seconds(60));
void handleEvents(); // all that are waiting

// No window counts as active, though keys still arrive: so it is for a while when the computer is busy. False when the
// modal dialog hasn't been active yet.
bool loseKeyboard();

std::string clipboardText();
// What a program that reads the screen tells of what is painted in a view, such as "Remove, disabled"; and a press by
// such a program.
std::vector<std::string> spokenItems(const platform::View& view);
void pressSpokenItem(const platform::View& view, const std::string& name);

std::string shownToolTip(); // empty when there is none

void setDark(bool dark);            // the colours of the desktop
void setScale(int screen, int dpi); // in its settings; 96 is a scale of 1

// What a screen reader says that the view is.
std::string spokenName(platform::View& view);

// What screen readers hear of meanwhile: new names, descriptions and items, and the names of those that are checked
// now or no longer. They remember what they have read.
std::vector<std::string> changesHeard(const std::function<void()>& meanwhile);

// What the window shows.
struct Color {
    int red = 0;
    int green = 0;
    int blue = 0;
    bool operator==(const Color&) const = default;
};
Color colorAt(platform::Window& window, platform::Point at);
platform::Rect inkOf(platform::View& view); // what differs from its top left pixel, in points of the view
void savePicture(platform::Window& window, const std::string& path);

} // namespace desktop
