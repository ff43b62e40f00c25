#pragma once

inline constexpr const char* kProgramVersion = "12.02";
inline constexpr int kProgramBuild = 1; // counts what was published
