#pragma once

#include <cstdint>

// Everything a person does in a window ends as a command: a number, or four letters. The same ids name the controls
// that send them.
inline constexpr int32_t kNoCommand = -1;
inline constexpr int32_t kCommandOK = 'ok  ';
inline constexpr int32_t kCommandCancel = 'not!'; // also close and Escape
inline constexpr int32_t kCommandHelp = 'ahlp';
inline constexpr int32_t kCommandWindowReady = 'wrdy'; // posted by a window's first show

inline constexpr int32_t kButtonRowSeparator = 9501; // the line above OK and Cancel
inline constexpr int32_t kStatusBar = 800;
