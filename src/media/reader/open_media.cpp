/*
 * Turns a path into sources of pictures and sound. Each source takes over a reader of its own, so
 * a film with both is opened twice, the second time in a SoundOpening thread while the first
 * picture is being prepared. The pictures pass through filters for HDR and rotation before they
 * are handed out. Cancelling gives empty sources at every stage.
 */
#include "media/reader/open_media.h"

#include "foundation/texts/text_utilities.h"
#include "foundation/threads/listening_progress.h"
#include "foundation/threads/thread.h"
#include "media/pixel_formats.h"
#include "media/reader/ffmpeg_reader.h"
#include "media/reader/film_pictures.h"
#include "media/reader/film_sound.h"
#include "media/reader/media_file.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "video/filters/picture_filters.h"

namespace {

// Run writes the sound and the reason without a lock, so others may read them only after the
// thread has ended.
class SoundOpening : public LThread {
public:
    explicit SoundOpening(const std::string& path) : m_path(path) {}
    // Has to wait here, not in the base class: by then the members that Run uses would be gone.
    ~SoundOpening() override { StopAndWait(); }

    LSoundSource sound;
    std::string reason; // of a failure

private:
    void Run() override
    {
        LListeningProgress listening(*this);
        sound = OpenSoundSource(listening, m_path);
        reason = listening.reason;
    }

    const std::string m_path;
};

} // namespace

static LVideoSource OpenPictures(LTaskProgress& progress, const std::string& path, std::unique_ptr<FFmpegReader> film)
{
    // The angle and the HDR curve are taken as values now, because the next step gives the film
    // away and the stream belongs to it.
    const int angle = film->GetRotation();
    const AVStream* const stream = film->GetVideoStream();
    const auto hdr = stream ? AVTransferToHdrCurve(stream->codecpar->color_trc) : std::nullopt;
    LVideoSource video = OpenFilmPictures(progress, std::move(film));
    if (video->GetError() == kVideoProtected)
        ShowProtectedError(progress, path);
    if (progress.IsCancelled())
        return {};
    if (!video.IsValid())
        return video;
    if (hdr)
        video =
            LMakeVideoSource<LHdrFilter>(MakeFormatConverterSource(video, LPixelFormat::YUV420, LAlpha::Flatten), *hdr);
    if (angle == 0)
        return video;
    // A quarter turn swaps width and height, and pixels that aren't square would then be stretched
    // the wrong way. Square ones look the same after it.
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
    if (progress.IsCancelled())
        return {};
    if (!film) // its pictures may be open: without an error it would pass for a silent film
        return LSoundSource(kSoundUnreadable);
    const LSoundSource sound =
        film->FindAudioStream(selector) ? OpenFilmSound(progress, std::move(film), selector) : LSoundSource();
    return progress.IsCancelled() ? LSoundSource() : sound;
}

void OpenMediaSources(LTaskProgress& progress, const std::string& path, LVideoSource& video, LSoundSource& sound)
{
    // Cleared first, so that each early return leaves nothing from an earlier film.
    video = LVideoSource();
    sound = LSoundSource();
    std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    if (!film || progress.IsCancelled())
        return;
    // Some phones and servers give a file to one reader at a time, and a film without sound needs no other.
    if (!film->FindAudioStream(-1)) {
        video = OpenPictures(progress, path, std::move(film));
        return;
    }
    // Until the first picture is there, the sound can be, too.
    SoundOpening opening(path);
    const bool is_beside = opening.Start(LGetThreadPriority());
    video = OpenPictures(progress, path, std::move(film));
    // Leaving here destroys the opening, which stops the sound's thread and waits for it.
    if (!video.IsValid())
        return;
    // Without a second thread the sound is opened on this one, after the pictures.
    if (!is_beside) {
        sound = OpenSoundSource(progress, path);
        return;
    }
    // When the wait ends in another way, the pictures are dropped too, or the film would seem to
    // have no sound.
    if (progress.WaitForSignalForever(opening.Finished()) != LWaitResult::Ready) {
        video = LVideoSource();
        return;
    }
    opening.StopAndWait(); // it has ended, and what it wrote can be read
    sound = opening.sound;
    if (!opening.reason.empty())
        progress.ShowError(opening.reason);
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
    // If pictures are wanted, they alone decide: a film whose sound can't be read still counts as
    // done.
    const bool is_open = wantVideo ? video.IsValid() : sound->GetError() == kSoundHealthy;
    return is_open ? LTaskResult::Done : LTaskResult::Failed;
}
