#include "media/output/open_film_output.h"

#include "media/encoder_components.h"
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

// The settings' bitrate is that of two channels.
LPtr<LSoundWriter> MakeEncoderSoundWriter(
    const LPtr<EncoderOutput>& output, const EncoderParams& params, int32_t sample_rate, uint8_t channels)
{
    if (params.sample_rate > 0)
        sample_rate = params.sample_rate;
    if (params.channels > 0)
        channels = uint8_t(params.channels);
    else if (params.max_channels > 0 && params.max_channels < channels)
        channels = uint8_t(params.max_channels);
    if (!output->OpenSound(sample_rate, channels, params.audio_bitrate / 2 * channels))
        return nullptr;
    return new EncoderSoundWriter(output, sample_rate, channels);
}

} // namespace

void OpenAudioVideoOutput(LTaskProgress& progress, const std::string& path, const LVideoDescription& film,
    int32_t sample_rate, uint8_t channels, const VideoOutputSettings& settings, const FilmExtras& extras,
    LVideoWriterPtr& video, LPtr<LSoundWriter>& sound)
{
    const bool has_sound = sample_rate > 0;
    const std::optional<EncoderParams> params = settings.GetEncoderParams();
    video = new LVideoWriterNull("");
    sound = has_sound ? new LSoundWriterNull : nullptr;
    if (!params || !IsEncoderOutputFormat(settings)) {
        video = new LVideoWriterNull("Films can't be written in this format.");
        return;
    }
    if (EnsureEncoderComponents(progress, settings, has_sound) != LTaskResult::Done)
        return;

    const LPtr<EncoderOutput> output = new EncoderOutput(path, settings, extras);
    LVideoDescription wanted = film;
    LPtr<LSoundWriter> sound_writer;
    const bool is_good =
        output->OpenVideo(wanted) &&
        (!has_sound || (sound_writer = MakeEncoderSoundWriter(output, *params, sample_rate, channels)));
    if (!is_good) {
        video = new LVideoWriterNull(output->GetFailureReason());
        return;
    }
    video = new EncoderVideoWriter(output, wanted);
    sound = sound_writer;
}
