#pragma once

#include <cstdint>

// Everything a person does in a window ends as a command: a number, or four letters such as "ok  ". The same ids name
// the controls that send them.
consteval int32_t LCommandId(const char (&letters)[5])
{
    return letters[0] << 24 | letters[1] << 16 | letters[2] << 8 | letters[3];
}

inline constexpr int32_t kNoCommand = -1;
inline constexpr int32_t kCommandOK = LCommandId("ok  ");
inline constexpr int32_t kCommandCancel = LCommandId("not!"); // also close and Escape
inline constexpr int32_t kCommandHelp = LCommandId("ahlp");
inline constexpr int32_t kCommandWindowReady = LCommandId("wrdy"); // posted by a window's first show

inline constexpr int32_t kButtonRowSeparator = 9501; // the line above OK and Cancel
inline constexpr int32_t kStatusBar = 800;
