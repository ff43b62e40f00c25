/*
 * Opens a film or a still picture in a task that the person can leave, and tells how long it is to
 * be shown. The task fills a result of its own, which reaches the caller only if it wasn't
 * cancelled.
 */
#include "films/preview/open_film.h"

#include "films/conversion/still_image_source.h"
#include "foundation/threads/run_or_leave.h"
#include "image/files/image_file_type.h"
#include "media/reader/open_media.h"

#include <algorithm>

bool LIsStillImageFile(const std::string& path)
{
    return ImageFileTypeFromPath(path) != ImageFileType::Unknown;
}

LTaskResult LOpenFilm(LPerson& person, const std::string& title, const std::string& path, LFilmToShow& film)
{
    // Shared with the task, which may still be reading after the person has left. For the same
    // reason it has a copy of the path and no reference to film.
    const auto opened = std::make_shared<LFilmToShow>();
    const LTaskResult result = LRunOrLeave(person, title, [opened, path](LTaskProgress& progress) {
        if (LIsStillImageFile(path))
            opened->video = LMakeVideoSource<LStillImageVideoSource>(path, 1000, 30);
        else
            OpenMediaSources(progress, path, opened->video, opened->sound);
        return progress.IsCancelled()    ? LTaskResult::Cancelled
               : opened->video.IsValid() ? LTaskResult::Done
                                         : LTaskResult::Failed;
    });
    // A failure is handed over, too, so that the caller can ask the sources about it.
    if (result != LTaskResult::Cancelled)
        film = *opened;
    return result;
}

int64_t LLengthToShow(const LFilmToShow& film, int64_t known_length)
{
    if (known_length > 0)
        return known_length; // a film that was cut off still states its old length
    const int64_t length = film.video->GetDuration();
    return length != LVideoSourceBase::kUnknownDuration ? std::max<int64_t>(length, 0) : 0;
}
