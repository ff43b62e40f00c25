#pragma once

#include <cerrno>
#include <string>
#include <sys/stat.h>

// A song or film that is changed or unplugged while it is read may seem to end there, or go on in silence. The file
// tells.
struct FileState {
    explicit FileState(const std::string& path) : error(stat(path.c_str(), &status) == 0 ? 0 : errno) {}
    bool operator==(const FileState& other) const
    {
        return error == other.error && status.st_size == other.status.st_size &&
               status.st_mtim.tv_sec == other.status.st_mtim.tv_sec &&
               status.st_mtim.tv_nsec == other.status.st_mtim.tv_nsec;
    }

    struct stat status = {};
    int error;
};
