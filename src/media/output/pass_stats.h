#pragma once

#include "foundation/files/work_folder.h"

#include <string>

// What an encoder has learnt in its first pass over a film, for the second.
class PassStats {
public:
    PassStats() = default;
    PassStats(const PassStats&) = delete;
    PassStats& operator=(const PassStats&) = delete;

    std::string text;

    // Some encoders write down more than memory should hold: into this file and others beside it, which go with this
    // object. Empty when there can be no such file.
    std::string GetPath();

private:
    LWorkFolder m_folder;
};
