#pragma once

#include "discrec/filesystems/image_items.h"
#include "discrec/filesystems/source_file.h"
#include "discrec/filesystems/source_folders.h"

#include <cstdint>
#include <memory>
#include <vector>

// Opens the next files on their way to a disc long before they are read. Who tidies up once he sees the burn begin, and
// deletes, moves or renumbers his photos, still has them on the disc.
class OpenFiles {
public:
    // The files are in the order of the disc.
    OpenFiles(const std::vector<ImageItem>& items, const std::vector<uint32_t>& files, SourceFolders folders);
    ~OpenFiles(); // then a stick can be unplugged; waits for no folder that doesn't answer
    OpenFiles(const OpenFiles&) = delete;
    OpenFiles& operator=(const OpenFiles&) = delete;

    // One after the other. Null when another file has taken its place.
    std::unique_ptr<SourceFile> Take(size_t file);

private:
    struct Shared;
    const std::shared_ptr<Shared> m_shared;
    SourceFolders m_folders;
};
