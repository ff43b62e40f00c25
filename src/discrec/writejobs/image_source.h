#pragma once

#include "discrec/driver/burn_error_code.h"
#include "discrec/filesystems/disc_image.h"
#include "foundation/threads/task_progress.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Where the blocks of a disc come from: a compilation, or an image file that is burned as it is.
class ImageSource {
public:
    virtual ~ImageSource() = default;

    virtual int64_t BlockCount() const = 0;
    virtual bool IsSource(const std::string& path) const = 0; // one of the files that the blocks come from

    // Fills the span with what comes next; false when that is not possible. On any thread, but one at a time.
    virtual bool Read(std::span<uint8_t> out) = 0;

    // Writes all blocks into an open file instead, as fast as it takes them. Failed leaves the reason in errno.
    virtual LTaskResult WriteTo(LTaskProgress& progress, int file) = 0;

    // After the last block, or a failure, when nothing more is read: what could not be written as planned. None: all is
    // well.
    virtual std::vector<BurnErrorEntry> Errors() = 0;

    // What is worth telling though all is well.
    virtual std::vector<BurnErrorEntry> Remarks() const { return {}; }
};

// Each answers null with the reason in error; unreadable are the files of the tree because of which it does. The tree
// must stay as it is as long as the source lives.
std::unique_ptr<ImageSource> OpenTreeSource(LTaskProgress& progress, const LAbstractFileSystem& tree,
    const DiscImageSettings& settings, std::vector<const LFileSystemNode*>& unreadable, BurnErrorCode& error);
std::unique_ptr<ImageSource> OpenImageFileSource(const std::string& path, BurnErrorCode& error);
