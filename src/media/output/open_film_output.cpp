#include "media/output/open_film_output.h"

#include "media/encoder_components.h"
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/filewriter/film_file_format.h"
#include "media/filewriter/gif_writer.h"
#include "video/settings/encoder_params.h"

namespace {

class EncoderVideoWriter : public LVideoWriter {
public:
    EncoderVideoWriter(LPtr<EncoderOutput> output, const LVideoDescription& film) : m_output(std::move(output))
    {
        m_description = film;
    }

    bool Write(LVideoFrame& frame) override
    {
        m_last_time = frame.GetTime();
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
        m_frames_written += frames;
    }
    bool Finish() override
    {
        Check(m_error == 0 && m_output->FinishAudio());
        return m_error == 0;
    }

private:
    const LPtr<EncoderOutput> m_output;
};

// The usual sound of small telephones needs a package that few have.
VideoOutputSettings WithKnownSound(VideoOutputSettings settings)
{
    constexpr int32_t kAacBitrate = 64;
    VideoOutputSettings::ThreeGp& film = settings.three_gp;
    if (settings.format == VideoFormat::ThreeGp && film.audio_codec == kCodecAmr && !HasEncoder(kCodecAmr)) {
        film.audio_codec = kCodecAac;
        film.audio_bitrate = kAacBitrate;
    }
    return settings;
}

// The settings' bitrate is that of two channels.
FilmFileSound FindSound(const VideoOutputSettings& settings, int32_t sample_rate, uint8_t channels)
{
    const EncoderParams params = *settings.GetEncoderParams();
    if (IsFilmFileFormat(settings.format)) {
        FilmFileSound sound = FindFilmSound(settings, sample_rate, channels);
        sound.sample_rate = FindKnownSampleRate(LGetFFmpegEncoderName(params.audio_codec), sound.sample_rate);
        return sound;
    }
    if (params.sample_rate > 0)
        sample_rate = params.sample_rate;
    if (params.channels > 0)
        channels = uint8_t(params.channels);
    else if (params.max_channels > 0 && params.max_channels < channels)
        channels = uint8_t(params.max_channels);
    return {sample_rate, channels, params.audio_bitrate / 2 * channels * int64_t(1000)};
}

LPtr<LSoundWriter> MakeEncoderSoundWriter(
    const LPtr<EncoderOutput>& output, const VideoOutputSettings& settings, int32_t sample_rate, uint8_t channels)
{
    const FilmFileSound wanted = FindSound(settings, sample_rate, channels);
    if (!output->OpenSound(wanted))
        return nullptr;
    return new EncoderSoundWriter(output, wanted.sample_rate, wanted.channels);
}

} // namespace

void OpenAudioVideoOutput(LTaskProgress& progress, const std::string& path, const LVideoDescription& film,
    int32_t sample_rate, uint8_t channels, const VideoOutputSettings& wished, const FilmExtras& extras,
    LVideoWriterPtr& video, LPtr<LSoundWriter>& sound)
{
    const VideoOutputSettings settings = WithKnownSound(wished);
    const bool has_sound = sample_rate > 0;
    video = new LVideoWriterNull("");
    sound = has_sound ? new LSoundWriterNull : nullptr;
    if (settings.format == VideoFormat::Gif) {
        video = new LGifWriter(path, film);
        return;
    }
    if (!settings.GetEncoderParams() || !IsEncoderOutputFormat(settings)) {
        video = new LVideoWriterNull("Films can't be written in this format.");
        return;
    }
    const bool needs_silence = !has_sound && NeedsSound(settings);
    if (EnsureEncoderComponents(progress, settings, has_sound || needs_silence) != LTaskResult::Done)
        return;

    const LPtr<EncoderOutput> output = new EncoderOutput(path, settings, extras);
    LVideoDescription wanted = film;
    LPtr<LSoundWriter> sound_writer;
    const bool is_good =
        output->OpenVideo(wanted) &&
        (!has_sound || (sound_writer = MakeEncoderSoundWriter(output, settings, sample_rate, channels))) &&
        (!needs_silence || output->OpenSound(FindSound(settings, 48000, 2))) && output->OpenSubtitles(wanted) &&
        output->WriteHeader();
    if (!is_good) {
        video = new LVideoWriterNull(output->GetFailureReason());
        return;
    }
    video = new EncoderVideoWriter(output, wanted);
    sound = sound_writer;
}
