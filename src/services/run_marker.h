#pragma once

#include "foundation/files/file.h"

#include <optional>
#include <string>

// A file that is there while the program runs. One that was left behind tells of a run that ended by itself.
class LRunMarker {
public:
    LRunMarker();

    // Takes the marker for this run. When the run before has left its own, and the clock hasn't been changed since:
    // when that began, in seconds since 1970.
    std::optional<int64_t> Check();

    // At a normal end. Leaves the marker of another run alone.
    void Remove();

private:
    const std::string m_path;
    LFile m_file; // locked for the whole run
};
