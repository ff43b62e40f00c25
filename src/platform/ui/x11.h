#pragma once

// For this folder only: what Qt doesn't tell the X server or its window manager. Elsewhere these do nothing.

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

class QMargins;
class QWidget;
class QWindow;
struct xcb_connection_t;

namespace platform {

enum class Saving;

xcb_connection_t* x11Connection(); // null when Qt doesn't use an X server

// The margins that the window manager will put round a window that has not appeared yet.
QMargins askFrameMargins(QWidget& window);

// Tells the server once more where a hidden window is: when it was hidden, the window manager may have moved it to
// where its title bar was.
void confirmPlace(QWidget& window);

// For a hidden window that comes to the screen all the same. Some window managers overhear that a window was hidden
// while they were placing it, and go on showing it, empty.
void hideAgain(QWindow& window);

// For windows that are on the screen already; Qt tells the others.
void setTransientParent(QWidget& window, QWidget* parent);
void setModalHint(QWidget& window, bool modal);

// Xfce's window manager gives the full screen only to a window that is no dialog and leads its own group.
void setStandsAlone(QWidget& window, bool alone);

// Whether the window manager has really given it the full screen, which it may refuse.
bool hasFullScreen(QWidget& window);

// Gives a window the keyboard although the user was busy elsewhere, which window managers refuse otherwise.
void takeKeyboard(QWidget& window);

// Whether it is in a window of another program.
bool hasOtherProgramKeyboard();

// Whether transparent parts of a window show what lies behind it.
bool canShowThroughWindows();

// What another program promises to write, while it is dragged: the name, and where it is to write it.
inline constexpr char kPromisedFile[] = "XdndDirectSave0";
void watchDrags(); // before the first one comes
std::string promisedFileName();
void setPromisedFileAddress(const std::string& address);
int promisingProcess();                                    // 0 when it doesn't tell
std::shared_ptr<std::atomic<Saving>> followPromisedFile(); // hears an answer for which Qt no longer waits

// How many dots of the screen an inch of text has, as the desktop has set it.
int textResolution();

// Whether the X server of this session answers.
bool canReachXServer();

// GTK, which Qt uses under GNOME, would end the process at once when the server has gone. Now it calls exit, as Qt does.
void exitWithoutXServer();

// By the number that the server gives it. True without a server.
bool isKeyHeld(uint32_t key);

// While a key is held the server then repeats its press alone, without a release before each.
void tellHeldKeysFromPressedOnes();

} // namespace platform
