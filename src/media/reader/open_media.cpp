#include "media/reader/open_media.h"

#include "foundation/texts/text_utilities.h"
#include "foundation/threads/listening_progress.h"
#include "media/reader/ffmpeg_reader.h"
#include "media/reader/film_pictures.h"
#include "media/reader/film_sound.h"
#include "media/reader/media_file.h"
#include "video/filters/picture_filters.h"

#include <future>

static LVideoSource OpenPictures(
    LTaskProgress& progress, const std::string& path, std::unique_ptr<FFmpegReader> film)
{
    const int angle = film->GetRotation();
    LVideoSource video = OpenFilmPictures(progress, std::move(film));
    if (video->GetError() == kVideoProtected)
        ShowProtectedError(progress, path);
    if (progress.IsCancelled())
        return {};
    if (angle == 0 || !video.IsValid())
        return video;
    return LMakeVideoSource<LVideoRotateFilter>(MakeSquarePixelSource(video), angle);
}

LVideoSource OpenVideoSource(LTaskProgress& progress, const std::string& path)
{
    std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    return film && !progress.IsCancelled() ? OpenPictures(progress, path, std::move(film)) : LVideoSource();
}

LSoundSource OpenSoundSource(LTaskProgress& progress, const std::string& path, int selector)
{
    std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    if (!film || progress.IsCancelled())
        return {};
    return film->FindAudioStream(selector) ? OpenFilmSound(std::move(film), selector) : LSoundSource();
}

void OpenMediaSources(LTaskProgress& progress, const std::string& path, LVideoSource& video, LSoundSource& sound)
{
    video = LVideoSource();
    sound = LSoundSource();
    std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    if (!film || progress.IsCancelled())
        return;
    // Until the first picture is there, the sound can be, too.
    LNullTaskProgress alone;
    LListeningProgress listening(alone);
    std::future<LSoundSource> opening = std::async([&] { return OpenSoundSource(listening, path); });
    video = OpenPictures(progress, path, std::move(film));
    const LSoundSource opened = opening.get();
    if (!video.IsValid())
        return;
    sound = opened;
    if (!listening.reason.empty())
        progress.ShowError(listening.reason);
}

LTaskResult MediaImportTask::Run(LTaskProgress& progress)
{
    progress.SetIndeterminate();
    progress.SetText("Converting video file...", 0);
    progress.SetText(LEllipsizeMiddle(path, 50), 1);
    if (wantVideo && withSound)
        OpenMediaSources(progress, path, video, sound);
    else if (wantVideo)
        video = OpenVideoSource(progress, path);
    else
        sound = OpenSoundSource(progress, path);
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    const bool is_open = wantVideo ? video.IsValid() : sound->GetError() == kSoundHealthy;
    return is_open ? LTaskResult::Done : LTaskResult::Failed;
}
