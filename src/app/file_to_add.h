#pragma once

#include "foundation/texts/dates.h"

#include <cstdint>
#include <string>

// A file or folder that is to go into the compilation.
struct FileToAdd {
    std::string path;
    uint64_t size = 0;
    LDateTime time = 0; // of its last change, or of its making: as the person has chosen
    bool is_folder = false;
};

FileToAdd ExamineFile(const std::string& path);
