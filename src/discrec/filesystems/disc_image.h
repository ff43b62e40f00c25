#pragma once

#include "discrec/filesystems/abstract_file_system.h"
#include "discrec/types/disk_type.h"
#include "foundation/threads/task_progress.h"

#include <memory>
#include <set>
#include <string>
#include <vector>

class ImageOutput;

struct DiscImageSettings {
    DiskType disc_type = kDataCd;
    std::string boot_sectors = {}; // path of the loader that makes the disc bootable, or empty; only with ISO 9660
    LDateTime time = 0;            // of the disc and of folders without a time; 0 is now
    std::set<const LFileSystemNode*> left_out = {}; // files of the compilation that do not go on the disc
};

// What the person should hear about single files: sentences with the file's name and the reason.
using DiscImageNotes = std::vector<std::string>;

// Files that are not on the disc as they should be, although all of them could be read before.
struct DamagedFiles {
    DiscImageNotes unreadable; // what is missing of them is filled with zeros
    DiscImageNotes changed;    // another program wrote to them meanwhile: they may be a mixture of old and new
};

// The image of a compilation, planned to the last sector before the first one is written. A DiscImageStream gives
// its bytes. Once it is planned, the tree may change: the image holds all that it needs, and reads only the files.
class DiscImage {
public:
    DiscImage();
    ~DiscImage();
    DiscImage(const DiscImage&) = delete;
    DiscImage& operator=(const DiscImage&) = delete;

    // Fails when the compilation does not fit these file systems; the notes then end with the reason. They also name
    // the files that cannot be read now.
    LTaskResult Plan(LTaskProgress& progress, const LAbstractFileSystem& tree, const DiscImageSettings& settings,
        DiscImageNotes& notes);

    // The files that get another name on the disc than they have in the compilation.
    const DiscImageNotes& ChangedNames() const;

    uint32_t SectorCount() const; // of 2048 bytes
    uint64_t ByteCount() const { return uint64_t(SectorCount()) * 2048; }

    const std::vector<const LFileSystemNode*>& UnreadableFiles() const; // those that the notes of Plan name

    // Whether this file, under whatever name, is one of those that go into the image.
    bool IsSource(const std::string& path) const;

    // The path of one that lies on this device; empty: none does.
    std::string FindFileOn(uint64_t device) const;

    // All of the image in order.
    void Write(ImageOutput& out, DamagedFiles& damaged);

private:
    struct Layout;
    std::unique_ptr<Layout> m_layout;
};
