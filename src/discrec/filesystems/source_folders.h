#pragma once

#include "discrec/filesystems/image_items.h"
#include "platform/base/descriptor.h"

#include <chrono>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

// As many as a program may have open beside other files. The outer ones come first: they lead to the others.
std::vector<std::string> FindOuterFolders(const std::vector<ImageItem>& items);

// The folders of files on their way to a disc. A burn takes long, and who renames or moves one meanwhile, perhaps by
// one above it, leaves its files in it.
class SourceFolders {
public:
    SourceFolders() = default;
    explicit SourceFolders(const std::vector<std::string>& paths); // for a thread that may wait for a share

    // Leads to the file in its old folder when that has another path by now; else empty.
    std::string FindPlace(const std::string& path) const;

    // The same for a file that was renamed, or moved into another one of the folders or a folder made in them.
    std::string FindFile(const ImageItem& file);

private:
    void ListFiles();

    std::map<std::string, platform::Descriptor> m_folders; // by their old paths
    std::map<uint64_t, std::string> m_files;               // by their numbers on the disk, when they were listed last
    std::chrono::steady_clock::time_point m_listed_at;
};
