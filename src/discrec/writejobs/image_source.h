#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/disc_image_stream.h"
#include "discrec/filesystems/image_output.h"
#include "foundation/threads/task_progress.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// Where the blocks of a disc come from: a compilation, or an image file that is burned as it is.
class ImageSource {
public:
    virtual ~ImageSource() = default;

    virtual int64_t BlockCount() const = 0;
    virtual bool IsSource(const std::string& path) const = 0; // one of the files that the blocks come from

    // The path of such a file that lies on this device, as it is known since the source was opened; empty: none does.
    virtual std::string FindFileOn(uint64_t device) const = 0;

    // All blocks in order, once; fewer when the source gives out. It may hang in a folder that doesn't answer: whoever
    // calls it on a thread that may be left to itself shares the source with it.
    virtual void Write(ImageOutput& out) = 0;

    // When Write has returned: what could not be written as planned. None: all is well.
    virtual std::vector<BurnErrorEntry> Errors() const = 0;

    // What is worth telling though all is well.
    virtual std::vector<BurnErrorEntry> Remarks() const { return {}; }
};

// Each answers null with the reason in error; unreadable are the files of the tree because of which it does.
std::shared_ptr<ImageSource> OpenTreeSource(LTaskProgress& progress, const LAbstractFileSystem& tree,
    const DiscImageSettings& settings, std::vector<const LFileSystemNode*>& unreadable, BurnErrorCode& error);
std::shared_ptr<ImageSource> OpenImageFileSource(const std::string& path, BurnErrorCode& error);

// Its blocks, on a thread that nobody waits for.
std::shared_ptr<DiscImageStream> StartReading(std::shared_ptr<ImageSource> source);

// Nothing is read afterwards.
std::vector<BurnErrorEntry> ErrorsOfSource(LTaskProgress& progress, const ImageSource& source, DiscImageStream& stream);
