/*
 * Turns a film's settings into a pair of writers, one for pictures and one for sound.
 * OpenAudioVideoOutput checks the format, gets the encoders' components, and lets OpenParts open
 * the sink, the encoders and the container. The result moves into one EncoderOutput, which both
 * writers share and pass their calls to, so a failure of sound also reaches the pictures' writer.
 * A GIF goes its own way before all this, and a failure gives writers that have failed.
 */
#include "media/output/open_film_output.h"

#include "foundation/threads/listening_progress.h"
#include "media/encoder_components.h"
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/filewriter/film_file_format.h"
#include "media/filewriter/gif_writer.h"
#include "media/output/encoder_output.h"
#include "video/settings/encoder_params.h"

namespace {

class EncoderVideoWriter : public LVideoWriter {
public:
    EncoderVideoWriter(LPtr<EncoderOutput> output, const LVideoDescription& pictures) : m_output(std::move(output))
    {
        m_description = pictures;
    }

    bool Write(LVideoFrame& frame) override
    {
        m_last_time = frame.GetTime();
        // After an error nothing more goes to the output, so the first error stays.
        return !HasError() && (m_output->WriteVideoFrame(frame) || Fail());
    }
    bool Finish() override { return !HasError() && (m_output->Finish() || Fail()); }

private:
    bool Fail() { return LVideoWriter::Fail(kVideoFilterFailed, m_output->GetFailureReason()); }

    const LPtr<EncoderOutput> m_output;
};

class EncoderSoundWriter : public LSoundWriter {
public:
    EncoderSoundWriter(LPtr<EncoderOutput> output, int32_t sample_rate, uint8_t channels)
        : LSoundWriter(sample_rate, channels), m_output(std::move(output))
    {
    }

    void Write(const float* interleaved, int64_t frames) override
    {
        Check(m_error == 0 && m_output->WriteAudio(interleaved, frames));
        // Counts on after an error, too, so this tells what was handed in, not what was encoded.
        m_frames_written += frames;
    }
    bool Finish() override
    {
        // Ends only the encoding of sound. The packets that still wait are written by the
        // pictures' writer, and its Finish closes the file.
        Check(m_error == 0 && m_output->FinishAudio());
        return m_error == 0;
    }

private:
    const LPtr<EncoderOutput> m_output;
};

bool CanBeWritten(const VideoOutputSettings& settings)
{
    const VideoOutputSettings::M2ts& m2ts = settings.m2ts;
    switch (settings.format) {
    case VideoFormat::Vob:
        // Sound isn't looked at, because OpenDvdFilm encodes it as AC-3 in any case.
        return settings.vob.video_codec == kCodecMpeg2;
    case VideoFormat::M2ts:
        return m2ts.bdav ? m2ts.video_codec == kCodecH264 && m2ts.audio_codec == kCodecPcmBluray
                         : m2ts.video_codec == kCodecMpeg2 && m2ts.audio_codec == kCodecAc3;
    default:
        // Settings without parameters get empty ones here, so that the names can be looked up
        // without a further check.
        const EncoderParams params = settings.GetEncoderParams().value_or(EncoderParams());
        return IsFilmFileFormat(settings.format) && LGetFFmpegEncoderName(params.video_codec) &&
               LGetFFmpegEncoderName(params.audio_codec);
    }
}

// The usual sound of small telephones needs a package that few have.
VideoOutputSettings WithKnownSound(VideoOutputSettings settings)
{
    constexpr int32_t kAacBitrate = 64;
    VideoOutputSettings::ThreeGp& film = settings.three_gp;
    // Has to be settled before the checks and the search for components, as those go by the codec
    // that stands in the settings.
    if (settings.format == VideoFormat::ThreeGp && film.audio_codec == kCodecAmr && !HasEncoder(kCodecAmr)) {
        film.audio_codec = kCodecAac;
        film.audio_bitrate = kAacBitrate;
    }
    return settings;
}

SoundEncoding FindSound(const FilmToWrite& film)
{
    const EncoderParams params = *film.settings.GetEncoderParams();
    // Bitrates in the settings are in kilobits: 448 becomes 448000 bits per second.
    if (!IsFilmFileFormat(film.settings.format)) // that of discs is always the same
        return {params.sample_rate, uint8_t(params.channels), params.audio_bitrate * int64_t(1000)};
    const bool has_sound = film.sample_rate > 0; // otherwise silence
    SoundEncoding sound =
        FindFilmSound(film.settings, has_sound ? film.sample_rate : 48000, has_sound ? film.channels : 2);
    // An encoder may not take the film's own rate. The one chosen here is also what the sound's
    // writer is created with, so the caller has to deliver sound at it.
    sound.sample_rate = FindKnownSampleRate(LGetFFmpegEncoderName(params.audio_codec), sound.sample_rate);
    return sound;
}

bool OpenParts(const FilmToWrite& film, FilmParts& parts)
{
    if (film.extras.pass != 1) {
        parts.sink = std::make_unique<OutputFileSink>(film.path, film.extras.progress);
        if (parts.sink->HasFailed())
            return parts.Fail(parts.sink->GetFailureReason());
    }
    const bool is_file = IsFilmFileFormat(film.settings.format);
    if (film.extras.packets && !is_file)
        return parts.Fail("Pictures on discs have to be encoded anew.");
    // Encoders take YUV420. Pictures that are passed on as they are keep their own format.
    if (!film.extras.packets)
        parts.pictures.format.SetFormatAndSize(
            LPixelFormat::YUV420, film.pictures.format.width, film.pictures.format.height);
    // Only M2ts is left for the last case, since CanBeWritten has refused other formats.
    const auto open = is_file                                    ? OpenFilmFile
                      : film.settings.format == VideoFormat::Vob ? OpenDvdFilm
                                                                 : OpenTransportStream;
    // The header has to wait until open has added the streams. In the first pass there is no
    // writer and so no header.
    return open(film, parts) && (!parts.writer || parts.writer->WriteHeader() || parts.FailToWrite());
}

} // namespace

LFilmWriters OpenAudioVideoOutput(LTaskProgress& progress, FilmToWrite film)
{
    film.settings = WithKnownSound(film.settings);
    const bool has_sound = film.sample_rate > 0;
    const auto fail = [has_sound](const std::string& reason) {
        return LFilmWriters{new LVideoWriterNull(reason), has_sound ? new LSoundWriterNull : nullptr};
    };
    if (film.settings.format == VideoFormat::Gif)
        return {new LGifWriter(film.path, film.pictures), has_sound ? new LSoundWriterNull : nullptr};
    if (!film.settings.GetEncoderParams() || !CanBeWritten(film.settings))
        return fail("Films can't be written in this format.");
    // A film without sound may still need a track. Then an encoder is opened but no sound writer
    // is returned, and EncoderOutput fills the track with silence and finishes it itself.
    const bool encodes_sound = has_sound || NeedsSound(film.settings);
    LListeningProgress listening(progress);
    if (EnsureEncoderComponents(listening, film.settings, encodes_sound) != LTaskResult::Done)
        return fail(listening.reason);

    FilmParts parts = {.pictures = film.pictures};
    if (encodes_sound)
        parts.sound_format = FindSound(film);
    if (!OpenParts(film, parts))
        return fail(parts.failure_reason);
    // Copied before the parts are moved into the output. These are the pictures as opening has
    // fitted them, which can differ from the film's.
    const LVideoDescription pictures = parts.pictures;
    const std::optional<SoundEncoding> sound = parts.sound_format;
    const LPtr<EncoderOutput> output = new EncoderOutput(std::move(parts));
    // The sound format is there whenever has_sound is true, because encodes_sound is true then as
    // well.
    return {new EncoderVideoWriter(output, pictures),
        has_sound ? new EncoderSoundWriter(output, sound->sample_rate, sound->channels) : nullptr};
}
