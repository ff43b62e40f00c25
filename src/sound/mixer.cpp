/*
 * Converts interleaved float sound from one channel layout to another with FFmpeg's resampler, at
 * an unchanged sample rate. LMixerPlugin::CreateFilter wraps a healthy source in a LMixerFilter,
 * whose constructor sets up the mixer; Read then pulls the input block by block and mixes it into
 * the caller's buffer.
 */
#include "sound/mixer.h"

#include "platform/ffmpeg/ffmpeg.h"
#include "sound/channel_layouts.h"
#include "sound/levels.h"

#include <algorithm>
#include <bit>
#include <vector>

static constexpr int64_t kBlock = 8192;

namespace {

class LMixerFilter : public LSoundFilter {
public:
    LMixerFilter(const LSoundSource& input, uint64_t source_layout, uint64_t target_layout);

    void Read(float* buffer, int64_t frames) override;

private:
    platform::FFmpegPtr<SwrContext> m_mixer;
    // One block of input frames. The caller's buffer can't serve for it, being sized for the
    // target: from six channels to two, a frame takes 6 floats here and 2 there.
    std::vector<float> m_input_samples;
};

} // namespace

LMixerFilter::LMixerFilter(const LSoundSource& input, uint64_t source_layout, uint64_t target_layout)
    : LSoundFilter(input, input->GetSampleRate(), uint8_t(std::popcount(target_layout)), kNoFirmPeak)
    , m_input_samples(size_t(kBlock) * input->GetChannels())
{
    const platform::FFmpegLibrary* ffmpeg = platform::GetFFmpegLibrary();
    if (m_error != kSoundHealthy)
        return;
    // Failure is assumed until swr_init has succeeded, so that each early way out leaves an error
    // behind.
    m_error = ffmpeg ? kSoundFailed : kSoundNoCodec;
    if (!ffmpeg || std::popcount(source_layout) != input->GetChannels())
        return;

    AVChannelLayout from, to;
    ffmpeg->av_channel_layout_from_mask(&from, source_layout);
    ffmpeg->av_channel_layout_from_mask(&to, target_layout);
    SwrContext* mixer = nullptr;
    ffmpeg->swr_alloc_set_opts2(
        &mixer, &to, AV_SAMPLE_FMT_FLT, GetSampleRate(), &from, AV_SAMPLE_FMT_FLT, GetSampleRate(), 0, nullptr);
    m_mixer.reset(mixer);
    if (m_mixer && ffmpeg->swr_init(m_mixer.get()) >= 0)
        m_error = kSoundHealthy;
}

void LMixerFilter::Read(float* buffer, int64_t frames)
{
    while (frames > 0) {
        const int count = int(std::min(frames, kBlock));
        m_input->Read(m_input_samples.data(), count);
        auto* out = reinterpret_cast<uint8_t*>(buffer);
        const auto* in = reinterpret_cast<const uint8_t*>(m_input_samples.data());
        const int made = m_error == kSoundHealthy
                             ? platform::GetFFmpegLibrary()->swr_convert(m_mixer.get(), &out, count, &in, count)
                             : 0;
        // swr_convert returns a negative number when it fails, and may make fewer frames than
        // asked for. Silence fills the rest, so the caller's buffer has no stale samples.
        const int mixed = std::max(made, 0);
        std::fill_n(buffer + int64_t(mixed) * GetChannels(), int64_t(count - mixed) * GetChannels(), 0.f);
        buffer += int64_t(count) * GetChannels();
        frames -= count;
    }
}

LSoundSource LMixerPlugin::CreateFilter(const LSoundSource& input) const
{
    if (input->GetError() != kSoundHealthy)
        return input;
    return LSoundSource(std::make_shared<LMixerFilter>(
        input, LLayoutMaskFromIndex(m_source_layout), LLayoutMaskFromIndex(m_target_layout)));
}
