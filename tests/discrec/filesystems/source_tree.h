#pragma once

#include "discrec/filesystems/disc_image.h"
#include "support/temporary_folder.h"

// A folder of this computer and the compilation that holds all of it.
class SourceTree {
public:
    void WriteFile(const std::string& name, std::string_view content); // with the folders in its name
    void WriteSparseFile(const std::string& name, uint64_t size);
    void MakeFolder(const std::string& name);

    const std::string& Path() const { return m_folder.Path(); }
    std::string operator/(std::string_view name) const { return m_folder / name; }

    // The compilation as the folder is now.
    const LAbstractFileSystem& Compilation();

private:
    TemporaryFolder m_folder;
    LAbstractFileSystem m_compilation{"My Disc"};
};

// Writes the image as a sparse file.
DamagedFiles WriteSparse(DiscImage& image, const std::string& path);

// Plans and writes an image. What the planning has to say does not matter; the writing may have nothing to say.
void WriteImage(const LAbstractFileSystem& compilation, const DiscImageSettings& settings, const std::string& path);
