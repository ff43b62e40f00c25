/*
 * Opens what a DVD film is made with: the picture encoder, an AC-3 encoder if there is sound, and
 * one of two writers. A caller that wants its VobuTable filled in gets FFmpeg's writer behind a
 * VobSplitter, others a DvdProgramStreamWriter. The encoders come first because FFmpeg's writer
 * takes its streams from encoders that are already open.
 */
#include "media/dvd/dvd_program_stream_writer.h"
#include "media/encoders/dvd_video_encoder.h"
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/filewriter/ffmpeg_writer.h"
#include "media/output/film_parts.h"

#include <algorithm>

// Seconds by which a DVD's sound goes before the pictures, because a pack of it is full only after a while.
static constexpr double kSoundAhead = 0.25;

// Kilobits per second that a DVD has for pictures and sound together. With more, pictures would come too late.
static constexpr int kDvdBitrate = 9900;

static Mpeg2Settings FindPictureSettings(const VideoOutputSettings::Vob& settings, const FilmExtras& extras)
{
    // With 448 for sound, 9452 are left for pictures, or kHighestBitrate if that is less. The
    // average is cut to this first, because std::clamp needs a lower bound that isn't above the
    // upper one. A highest rate below the average is raised to it.
    const int most = std::min(kDvdBitrate - settings.audio_bitrate, Mpeg2Settings::kHighestBitrate);
    const int average = std::min(settings.average_bitrate, most);
    return {.average_bitrate = average,
        .max_bitrate =
            std::clamp(std::max(settings.max_bitrate, VideoOutputSettings::Vob::kLeastBitrate), average, most),
        .is_interlaced = settings.interlaced,
        .pass = extras.pass,
        .stats = extras.stats};
}

// FFmpeg can put the film together, too.
static std::unique_ptr<FFmpegWriter> OpenFFmpegWriter(
    std::unique_ptr<VobSplitter> vobs, const FilmParts& parts, const DvdVideoEncoder& video, FFmpegAudioEncoder* sound)
{
    auto writer = std::make_unique<FFmpegWriter>(*parts.sink, std::move(vobs));
    writer->AddStream(ContainerWriter::kVideo, *video.GetCodec());
    if (sound)
        writer->AddSound(*sound);
    // The numbers have to be those that EncoderOutput gives to the packets of each sub-picture
    // stream.
    for (int stream = 0; parts.sub_pictures && stream < parts.sub_pictures->GetStreamCount(); stream++)
        writer->AddSubPictures(ContainerWriter::kFirstSubPicture + stream);
    return writer;
}

bool OpenDvdFilm(const FilmToWrite& film, FilmParts& parts)
{
    parts.sound_ahead = kSoundAhead;
    parts.sub_pictures = film.extras.sub_pictures;
    // Has to be set before the encoder is opened, which is given parts.pictures.
    parts.pictures.frameRate = film.settings.vob.GetFrameRate();
    const auto* const video =
        parts.Open<DvdVideoEncoder>(parts.video, parts.pictures, FindPictureSettings(film.settings.vob, film.extras));
    auto* const sound =
        parts.sound_format ? parts.Open<FFmpegAudioEncoder>(parts.sound, "ac3", *parts.sound_format) : nullptr;
    // Catches a failure of either encoder. It has to come before the writer is made, as video is
    // null when it couldn't be opened.
    if (!parts.failure_reason.empty())
        return false;

    const DvdProgramStreamWriter::Names names = {film.settings.disc_file.vob_number, film.settings.disc_file.vob_mask};
    if (parts.sink && film.extras.vobus) {
        const LRational frame_time = FindTimeBase(parts.pictures.frameRate);
        auto vobs = std::make_unique<VobSplitter>(*parts.sink, film.path, names, frame_time, *film.extras.vobus);
        parts.writer = OpenFFmpegWriter(std::move(vobs), parts, *video, sound);
        parts.begins_with_picture = true;
    } else if (parts.sink) {
        parts.writer = std::make_unique<DvdProgramStreamWriter>(*parts.sink, film.path, names);
    }
    return true;
}
