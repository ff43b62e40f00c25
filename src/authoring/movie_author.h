#pragma once

#include <string>

// The job that makes a video disc of films. There is no authoring yet, so it does nothing and keeps nothing.
class LMovieAuthor {
public:
    enum class Kind { Dvd = 1, BluRay = 2 };

    // Forgets the job before. The section of the settings says how films are encoded.
    void Create(Kind, const std::string& /* work_folder */, const std::string& /* label */, const char* /* section */)
    {
    }
};
