#pragma once

#include "platform/ui/view.h"
#include "windows/command_ids.h"

#include <cstdint>
#include <memory>

class LWindow;

// How commands travel from views to the OnCommand of their window. A view outlives its window until the event is done,
// so everything here looks the window up at the moment of delivery; a command that finds none is dropped.

// Command slots: the command that a view sends when a certain thing happens to it. Each kind of event has a key.
inline const platform::Key LCommandKeyClick;
inline const platform::Key LCommandKeyFocus;
inline const platform::Key LCommandKeyPaste; // a text control with this slot refuses to paste
inline const platform::Key LCommandKeyButtonDown;
inline const platform::Key LCommandKeyButtonUp;
inline const platform::Key LCommandKeyEditEnd;
inline const platform::Key LCommandKeyMenuOpen;
inline const platform::Key LCommandKeyMenuClose;
inline const platform::Key LCommandKeyTextChange;
inline const platform::Key LCommandKeyValueChange;
inline const platform::Key LCommandKeyTrackStart;
inline const platform::Key LCommandKeyTrackEnd;
inline const platform::Key LCommandKeyRightClick;

void setCommandId(platform::Object& object, int32_t command, const platform::Key& slot);
int32_t getCommandId(const platform::Object& object, const platform::Key& slot); // kNoCommand: no such slot

// Main thread: the handler runs before these return. A view that sends kNoCommand only has its window refreshed. True
// when there was a window for the command.
bool sendCommand(platform::View& sender, int32_t command, LWindow* window, int32_t extra = 0);
bool sendCommandWithKey(platform::View& sender, const platform::Key& slot, LWindow* window);
bool LSendCommandToView(platform::View* view, int32_t command, int32_t extra);

// Handled later, in the order of posting. With the weak pointer from any thread.
bool LPostCommandToView(platform::View* view, int32_t command, int32_t extra);
bool LPostCommandToView(const std::weak_ptr<platform::View>& view, int32_t command, int32_t extra);

// Travels up from the view to the nearest window that takes events (see window_events.h).
void postCommand(platform::View& from, int32_t command, int32_t extra = 0);

// The view whose window gets what the given one's window posts to its parent.
platform::View* LFindCommandRouteView(platform::View* view);
