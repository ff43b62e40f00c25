#pragma once

#include "discrec/filesystems/disc_image.h"

#include <sys/stat.h>

// One file or folder as the image holds it, whatever name each of its file systems gives it.
struct ImageItem {
    const LFileSystemNode* node; // null once the image is planned: the compilation may go then
    std::string path = {};       // of the file on this computer
    bool is_folder = false;
    uint32_t parent = 0;      // index of its folder; the root is its own
    uint32_t first_child = 0; // the children of a folder follow each other
    uint32_t child_count = 0;
    uint64_t size = 0;
    LDateTime time = 0;
    LListedFile listed = {};
    uint32_t sector = 0; // where the content of a file begins
    bool is_readable = false;
    uint64_t device = 0, inode = 0; // which file it is on this computer, as far as its file system tells
};

// Whether another file has taken the place of one on the list, as the next "New Folder" is made where one was renamed.
// That may also be while the disc is written. now: what lies there.
bool HasAnotherInItsPlace(const ImageItem& item, const struct stat& now);

// Lists the tree level by level: first the root, then what lies in it, and so on. Files get the size that they have
// now; a note names those that cannot be read. False when cancelled.
bool CollectItems(LTaskProgress& progress, const LFileSystemNode& root,
    const std::set<const LFileSystemNode*>& left_out, std::vector<ImageItem>& items, DiscImageNotes& notes);

// The path on the disc, for messages.
std::string PathOnDisc(const LFileSystemNode& node);

// Whether this is the folder in which players look for DVD-Video.
bool IsVideoFolder(const LFileSystemNode& folder);

// The files in the order in which their content lies on the disc: folder by folder, by name; with dvd_video, those of
// VIDEO_TS in the order that players expect.
std::vector<uint32_t> OrderOfFiles(const std::vector<ImageItem>& items, bool dvd_video);
