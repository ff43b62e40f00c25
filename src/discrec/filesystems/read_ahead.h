#pragma once

#include "discrec/filesystems/image_items.h"

#include <memory>

// Reads small files before the writer comes to them, several at once, so that it finds them in the system's memory.
// From a disk that has to look for each of them, or from another computer, that saves most of the time. Nobody hears
// what it finds; whoever needs a file reads it himself.
class ReadAhead {
public:
    // The files are in the order of the disc.
    ReadAhead(const std::vector<ImageItem>& items, const std::vector<uint32_t>& files);
    ~ReadAhead(); // waits for nothing: a thread may hang in a folder that doesn't answer
    ReadAhead(const ReadAhead&) = delete;
    ReadAhead& operator=(const ReadAhead&) = delete;

    void Reach(size_t file); // the writer is there

private:
    struct Shared;
    const std::shared_ptr<Shared> m_shared;
};
