#pragma once

#include "discrec/filesystems/abstract_file_system.h"
#include "foundation/threads/task_progress.h"

#include <memory>
#include <string>
#include <vector>

class ImageOutput;

struct DiscImageSettings {
    int disc_type = 3;             // decides the file systems, see disc_format.h
    std::string boot_sectors = {}; // path of the loader that makes the disc bootable, or empty; only with ISO 9660
    LDateTime time = 0;            // of the disc and of folders without a time; 0 is now
};

// What the person should hear about single files: sentences with the file's name and the reason.
using DiscImageNotes = std::vector<std::string>;

// The image of a compilation, planned to the last sector before the first one is written. DiscImageStream gives its
// bytes, WriteImageFile writes them into a file. The tree has to stay as it is until the image is gone.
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

    // Whether this file, under whatever name, is one of those that go into the image.
    bool IsSource(const std::string& path) const;

    // All of the image in order. The notes name the files that could not be written as planned: what is missing of them
    // is filled with zeros.
    void Write(ImageOutput& out, DiscImageNotes& notes) const;

private:
    struct Layout;
    std::unique_ptr<Layout> m_layout;
};
