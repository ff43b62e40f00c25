#pragma once

#include "discrec/filesystems/abstract_file_system.h"
#include "discrec/types/disk_type.h"
#include "discrec/writejobs/disc_burn_job.h"
#include "foundation/threads/task_progress.h"

#include <set>
#include <string>
#include <vector>

// A data disc, or an image file of it.
class DataBurnJob : public DiscBurnJob {
public:
    // With an output path, or when the settings name no drive, an image file is written there instead of a disc.
    DataBurnJob(const LAbstractFileSystem& files, std::string output_path, DiskType disk_type)
        : files(files), output_path(std::move(output_path)), disk_type(disk_type)
    {
    }

    // Burns this image unchanged instead of the files.
    void SetSourceImage(std::string path) { source_image = std::move(path); }

    const LAbstractFileSystem& files;
    std::string output_path;
    bool is_new_file = false; // nothing lay at that path when it was chosen, perhaps hours ago
    std::string source_image;
    DiskType disk_type;

    // Files that were there when they were added, and can't be read now. Nothing is written then, and no disc erased,
    // until somebody has agreed to leave them out. The entries of the result give the reasons.
    std::vector<const LFileSystemNode*> unreadable;
    std::set<const LFileSystemNode*> left_out;
};

// Writes one copy, and compares it with what was written when the settings say so. The disc is good only when the
// answer is Done. When the person cancels the comparison the answer is Cancelled with the result kVerificationFailed:
// the disc has been written then.
LTaskResult WriteDataDisc(LTaskProgress& progress, DataBurnJob& job);
