#pragma once

#include <string>

// How much of a file's end isn't there though its beginning tells of it, measured by what is there: 1 is half of the
// file. For formats of which FFmpeg takes whatever is there for the whole.
double LFindMissingEnd(const std::string& path);
