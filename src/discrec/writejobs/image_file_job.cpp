/*
 * Writes the blocks of an image source to a path so that an older file there stays until the new
 * one is whole. Run checks the target, starts the reading and calls Replace, whose callback
 * writes, flushes and then decides whether the new file may take the place. What goes wrong is
 * left in m_why_kept or m_write_error, from which Run makes the result, together with the errors
 * of the source.
 */
#include "discrec/writejobs/image_file_job.h"

#include "discrec/filesystems/image_file.h"
#include "discrec/writejobs/image_check.h"
#include "platform/base/files.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>

LTaskResult ImageFileJob::Fail(int code, std::string_view about)
{
    m_result = BurnErrorCode(code, about);
    return LTaskResult::Failed;
}

LTaskResult ImageFileJob::Run(LTaskProgress& progress)
{
    if (m_source->IsSource(m_path))
        return Fail(kImageIsSource, m_path);
    const uint64_t size = uint64_t(m_source->BlockCount()) * platform::kDataBlock;
    m_result = FindReasonAgainstImage(m_path, size);
    if (m_result != kNoErrors)
        return LTaskResult::Failed;

    m_stream = StartReading(m_source);
    const LTaskResult result = Replace(progress, size);
    if (result != LTaskResult::Failed)
        return result;
    std::vector<BurnErrorEntry> errors = ErrorsOfSource(progress, *m_source, *m_stream);
    Fail(kImageNotWritten, LFormat("%s: %s", m_path, m_why_kept ? m_why_kept : strerror(m_write_error)));
    // Added last, because Fail puts a whole new m_result in place.
    m_result.entries = std::move(errors);
    return result;
}

// The older image may hold what can't be read any more.
const char* ImageFileJob::FindReasonToKeepOther(LTaskProgress& progress, bool was_there) const
{
    if (m_is_new && IsNameTaken(m_path))
        return kNameTaken;
    // Unreadable files count only against an older image; with none there, the new one is put in
    // place in spite of them.
    const bool is_worse = was_there && std::ranges::any_of(ErrorsOfSource(progress, *m_source, *m_stream),
                                           [](const auto& error) { return error.code == kFileUnreadable; });
    return is_worse ? "the older image was kept, because files are missing" : nullptr;
}

LTaskResult ImageFileJob::Replace(LTaskProgress& progress, uint64_t size)
{
    std::error_code ignored;
    const bool is_there = std::filesystem::is_regular_file(m_path, ignored);
    LTaskResult written = LTaskResult::Done; // unless it comes to that and fails
    const bool replaced = platform::replaceAtomically(m_path, [&](int file) {
        written = WriteImageFile(progress, *m_stream, size, file);
        if (written == LTaskResult::Done)
            written = FlushImageFile(progress, file);
        // Saved at once, before the search for reasons makes calls that may change errno.
        m_write_error = errno;
        if (written == LTaskResult::Done)
            m_why_kept = FindReasonToKeepOther(progress, is_there);
        // A cancel can leave the stream unfinished, which ErrorsOfSource reports like an
        // unreadable file.
        if (m_why_kept)
            written = progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Failed;
        return written == LTaskResult::Done;
    });
    // The callback was content, or never called, but the replacing itself failed.
    if (written == LTaskResult::Done && !replaced) {
        written = LTaskResult::Failed;
        m_write_error = errno;
    }
    return written;
}
