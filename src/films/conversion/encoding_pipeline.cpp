/*
 * Connects a film to the writers of its output file and leaves both in the job. For encoding, the
 * film is checked and described, the writers are opened from that description, and pictures and
 * sound are then converted to what the writers report. That order matters, since the conversion
 * asks the writers for their format. The lossless way hands over packets instead of pictures and
 * converts only the sound. A step that doesn't end with Done stops the ones after it.
 */
#include "films/conversion/encoding_pipeline.h"

#include "films/conversion/film_sound.h"
#include "media/reader/open_media.h"
#include "sound/limiter.h"
#include "video/filters/constant_frame_rate.h"
#include "video/filters/format_chain.h"
#include "video/filters/interlaced_source.h"
#include "video/filters/parallel_source.h"
#include "video/filters/picture_filters.h"
#include "video/filters/rate_filters.h"

namespace {

// The stored size is fixed and the shape of the pixels makes up the difference: 720 by 576 shown
// at 4:3 works out to pixels of 16:15.
LImageFormat MakeDiscFormat(int32_t width, int32_t height, LRational shape)
{
    LImageFormat format(LPixelFormat::YUV420, width, height);
    format.SetPixelAspect(LRational::PixelAspectFromDisplayAspect(shape, width, height));
    return format;
}

// Discs have sizes of their own. Elsewhere a film keeps its own.
std::optional<LImageFormat> FindDiscFormat(const VideoOutputSettings& settings)
{
    constexpr LRational kWide = {16, 9};
    constexpr LRational kNormal = {4, 3};
    switch (settings.format) {
    case VideoFormat::Vob:
        return MakeDiscFormat(720, settings.vob.pal ? 576 : 480, settings.vob.widescreen ? kWide : kNormal);
    case VideoFormat::Dv:
        return MakeDiscFormat(720, settings.dv.pal ? 576 : 480, settings.dv.widescreen ? kWide : kNormal);
    case VideoFormat::M2ts:
        return LImageFormat(LPixelFormat::YUV420, 1920, 1080);
    default:
        // No value also makes FitFilmToWriters take the way for files.
        return std::nullopt;
    }
}

// Players stretch all that is on a Blu-ray disc over a wide screen: what is meant for a standard one gets bars at its
// sides.
LVideoSource FitToTelevision(const LVideoSource& video, const VideoOutputSettings& settings)
{
    // 1440 by 1080 is 4:3, which leaves 480 of 1920 columns, 240 for each side.
    const bool is_standard = settings.format == VideoFormat::M2ts && !settings.m2ts.widescreen;
    return is_standard ? MakeFittedSource(video, LImageFormat(LPixelFormat::YUV420, 1440, 1080)) : video;
}

// Pictures as a disc has them, in its own rhythm.
LVideoSource ConvertForDisc(
    const LVideoSource& video, const LVideoDescription& wanted, const VideoOutputSettings& settings)
{
    const bool is_interlaced = settings.IsInterlaced(video->GetDescription().frameRate, wanted.frameRate);
    // An interlaced frame holds two moments, so 25 frames a second need 50 pictures.
    const LVideoSource steady =
        CreateConstantFrameRateSource(video, is_interlaced ? 2 * wanted.frameRate : wanted.frameRate);
    const LVideoSource fitted =
        MakeParallelSource(BuildVideoFormatChain(FitToTelevision(steady, settings), wanted.format, true));
    // Fields are joined after scaling, which would otherwise mix lines of two moments.
    return is_interlaced ? MakeInterlacedSource(fitted) : fitted;
}

LVideoSource ConvertForFile(
    const LVideoSource& video, const LVideoDescription& wanted, const VideoOutputSettings& settings)
{
    const VideoOutputSettings::Edit& edit = settings.edit;
    const LVideoSource fitted = MakeParallelSource(BuildVideoFormatChain(video, wanted.format, settings.IsNotGif()));
    if (edit.force_fixed_frame_rate || settings.NeedsConstantFrameRate())
        return CreateConstantFrameRateSource(fitted, wanted.frameRate);
    // A film of 60 pictures a second is held to a writer's 30. H.264 gets the limit even at equal
    // rates, unless the edit changes the rate.
    const bool is_too_fast = wanted.frameRate < video->GetDescription().frameRate;
    return is_too_fast || (!edit.change_frame_rate && settings.IsH264Output())
               ? MakeFrameRateLimitSource(fitted, wanted.frameRate)
               : fitted;
}

LTaskResult Fail(LTaskProgress& progress, VideoConversionJob& job, const std::string& reason)
{
    // Reading that was cancelled can look like a failure, so this is asked first and no reason is
    // stored.
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    job.failure_reason = reason.empty() ? "This film can't be read." : reason;
    return LTaskResult::Failed;
}

bool HasSound(const VideoConversionJob& job)
{
    // Sound that is there but broken counts as well, so that CheckSound refuses it instead of
    // letting a silent film be made.
    return job.film.sound != LSoundSource();
}

LTaskResult CheckSound(LTaskProgress& progress, VideoConversionJob& job)
{
    return !HasSound(job) || job.film.sound->GetError() == kSoundHealthy
               ? LTaskResult::Done
               : Fail(progress, job, "The sound of this film can't be read.");
}

LFilmWriters OpenWriters(LTaskProgress& progress, const VideoConversionJob& job, const LVideoDescription& pictures,
    const VideoOutputSettings& settings, const std::string& path, const FilmExtras& extras)
{
    // Without sound, rate and channels keep their defaults. Trouble isn't returned from here:
    // CheckWriters has to look for it.
    FilmToWrite film = {path, settings, extras, pictures};
    if (HasSound(job)) {
        film.sample_rate = job.film.sound->GetSampleRate();
        film.channels = job.film.sound->GetChannels();
    }
    return OpenAudioVideoOutput(progress, std::move(film));
}

LTaskResult CheckWriters(LTaskProgress& progress, VideoConversionJob& job)
{
    if (job.output.video->HasError())
        return Fail(progress, job, job.output.video->GetFailureReason());
    // A missing sound writer is a failure only when there is sound. ConvertSound relies on this
    // when it dereferences the writer.
    if (HasSound(job) && (!job.output.sound || job.output.sound->GetError() != 0))
        return Fail(progress, job, "The sound of this film can't be encoded.");
    return LTaskResult::Done;
}

LTaskResult ConvertSound(LTaskProgress& progress, VideoConversionJob& job)
{
    if (!HasSound(job))
        return LTaskResult::Done;
    const LSoundWriter& writer = *job.output.sound;
    job.film.sound =
        LLimiterPlugin().CreateFilter(LConvertFilmSound(job.film.sound, writer.GetSampleRate(), writer.GetChannels()));
    return CheckSound(progress, job);
}

} // namespace

LTaskResult PrepareFilm(
    LTaskProgress& progress, VideoConversionJob& job, const VideoOutputSettings& settings, LVideoDescription& pictures)
{
    const VideoOutputSettings::Edit& edit = settings.edit;
    const std::optional<LImageFormat> disc = FindDiscFormat(settings);
    LVideoSource& video = job.film.video;
    // ConvertForDisc sets size and rhythm in any case, so for a disc only a chosen size or rate
    // calls for this step.
    if (!disc || edit.resize || edit.change_frame_rate)
        video = ApplyVideoEditSettings(video, edit);
    if (!video.IsValid())
        return Fail(progress, job, video->GetFailureReason());
    // Dropped before the check below, so that broken sound can't stop a GIF.
    if (!settings.IsNotGif())
        job.film.sound = LSoundSource();
    pictures = video->GetDescription();
    // Only the description changes here; the pictures are scaled once the writers are open.
    pictures.format = disc.value_or(pictures.format);
    // A rate of 0 or less is no use to a writer and becomes 30.
    pictures.frameRate = pictures.frameRate > 0 ? pictures.frameRate : 30;
    return CheckSound(progress, job);
}

LTaskResult FitFilmToWriters(LTaskProgress& progress, VideoConversionJob& job, const VideoOutputSettings& settings)
{
    const LTaskResult opened = CheckWriters(progress, job);
    if (opened != LTaskResult::Done)
        return opened;
    // PrepareFilm chose the disc format by the same test, so both need the same settings.
    const auto convert = FindDiscFormat(settings) ? ConvertForDisc : ConvertForFile;
    job.film.video = convert(job.film.video, job.output.video->GetDescription(), settings);
    return ConvertSound(progress, job);
}

LTaskResult OpenEncodingPipeline(LTaskProgress& progress, VideoConversionJob& job, const VideoOutputSettings& settings,
    const std::string& path, const FilmExtras& extras)
{
    LVideoDescription pictures;
    const LTaskResult prepared = PrepareFilm(progress, job, settings, pictures);
    if (prepared != LTaskResult::Done)
        return prepared;
    // The film must be prepared by now: its sound still has its own rate and channels, which the
    // writers are told.
    job.output = OpenWriters(progress, job, pictures, settings, path, extras);
    return FitFilmToWriters(progress, job, settings);
}

LTaskResult OpenLosslessPipeline(LTaskProgress& progress, VideoConversionJob& job, const std::string& film,
    const std::string& path, const VideoOutputSettings& settings, FilmExtras extras)
{
    extras.packets = OpenFilmPackets(progress, film);
    // Without a reader there is nobody to ask for a reason, and Fail puts in its general one.
    if (!extras.packets || extras.packets->HasError())
        return Fail(progress, job, extras.packets ? extras.packets->GetFailureReason() : "");
    job.text = "Converting video file (lossless)...";
    // One packet reader serves as the job's video and goes to the writers in the extras; no
    // picture filter is put in between.
    job.film = {LVideoSource(extras.packets), OpenSoundSource(progress, film)};
    LTaskResult result = CheckSound(progress, job);
    if (result != LTaskResult::Done)
        return result;
    job.output = OpenWriters(progress, job, extras.packets->GetDescription(), settings, path, extras);
    result = CheckWriters(progress, job);
    return result == LTaskResult::Done ? ConvertSound(progress, job) : result;
}
