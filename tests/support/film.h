#pragma once

#include "support/command.h"

#include <string>

// A small film in the format that its extension tells, or that the options do.
inline std::string MakeFilm(const std::string& path, double seconds, const std::string& options = {})
{
    OutputOf("ffmpeg -nostdin -v error -y -f lavfi -i testsrc=size=64x48:rate=25:duration=" + std::to_string(seconds) +
             " " + options + " '" + path + "'");
    return path;
}
