#pragma once

inline constexpr const char* kProgramVersion = "12.02";
