#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/filesystems/disc_image_stream.h"
#include "discrec/writejobs/image_source.h"
#include "foundation/threads/task_progress.h"

#include <memory>
#include <string>

// Writes the blocks of a source into a file, in place of an older one. Shared with the thread that runs it: when the
// file's folder doesn't answer, whoever cancels leaves it there.
class ImageFileJob {
public:
    // is_new: there was none when the path was chosen, so nobody has agreed to lose what lies there now.
    ImageFileJob(std::string path, bool is_new, std::shared_ptr<ImageSource> source)
        : m_path(std::move(path)), m_is_new(is_new), m_source(std::move(source))
    {
    }
    LTaskResult Run(LTaskProgress& progress);

    // Once it has run.
    const BurnErrorCode& Result() const { return m_result; }
    const std::shared_ptr<DiscImageStream>& Stream() const { return m_stream; }

private:
    LTaskResult Fail(int code, std::string_view about);
    const char* FindReasonToKeepOther(LTaskProgress& progress, bool was_there) const;
    LTaskResult Replace(LTaskProgress& progress, uint64_t size);

    const std::string m_path;
    const bool m_is_new;
    const std::shared_ptr<ImageSource> m_source;
    std::shared_ptr<DiscImageStream> m_stream;
    BurnErrorCode m_result;
    int m_write_error = 0;
    const char* m_why_kept = nullptr; // what lies at the path, though all was written
};
