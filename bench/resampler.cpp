// Ten minutes of stereo from 48 to 44.1 kHz, beside libswresample with its usual filter of 32 samples and with one as
// long as ours.

#include "sound/resampler.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <vector>

extern "C" {
#include <libavutil/channel_layout.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

namespace {

constexpr int kFrom = 48000, kTo = 44100, kBlock = 8192;
// In frames at 48 kHz, thus 28,800,000.
constexpr int64_t kLength = 600ll * kFrom;

// Gives the same block at every Read, so producing the input costs hardly more than a copy. A Read
// may ask for at most kBlock frames, as m_samples holds no more. It doesn't stop at GetLength; the
// caller has to.
class Noise : public LSoundSourceBase {
public:
    Noise() : LSoundSourceBase(kFrom, 2, 1)
    {
        for (size_t i = 0; i < m_samples.size(); i++)
            m_samples[i] = float(i * 7919 % 1000) / 1000;
    }
    void Read(float* buffer, int64_t frames) override
    {
        std::copy_n(m_samples.data(), frames * 2, buffer);
        m_position += frames;
    }
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override { return kLength; }

private:
    // Sized here, so that it is already full length when the constructor's body fills it.
    std::vector<float> m_samples = std::vector<float>(kBlock * 2);
    LSoundTime m_position = 0;
};

} // namespace

static void Resampler(benchmark::State& state)
{
    std::vector<float> out(kBlock * 2);
    for (auto _ : state) {
        // A new source and filter for each pass, since both keep a position.
        const LSoundSource source = LResamplerPlugin(kTo).CreateFilter(LSoundSource(std::make_shared<Noise>()));
        // The filter's own length is the limit, not kLength, which counts frames before the
        // conversion.
        for (int64_t done = 0; done < source->GetLength(); done += kBlock)
            source->Read(out.data(), kBlock);
        benchmark::DoNotOptimize(out.data());
    }
}

static void LibSwResample(benchmark::State& state)
{
    Noise noise;
    std::vector<float> in(kBlock * 2), out(kBlock * 2);
    for (auto _ : state) {
        AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO;
        SwrContext* context = nullptr;
        swr_alloc_set_opts2(&context, &stereo, AV_SAMPLE_FMT_FLT, kTo, &stereo, AV_SAMPLE_FMT_FLT, kFrom, 0, nullptr);
        // Has to stand between allocation and swr_init, which builds the filter from the options.
        av_opt_set_int(context, "filter_size", state.range(0), 0);
        swr_init(context);
        for (int64_t done = 0; done < kLength; done += kBlock) {
            noise.Read(in.data(), kBlock);
            const auto* from = reinterpret_cast<const uint8_t*>(in.data());
            auto* to = reinterpret_cast<uint8_t*>(out.data());
            // Interleaved samples need only one pointer each way. 8192 frames at 48 kHz become
            // about 7526 at 44.1 kHz, so the output block has room.
            swr_convert(context, &to, kBlock, &from, kBlock);
        }
        benchmark::DoNotOptimize(out.data());
        swr_free(&context);
    }
}

BENCHMARK(Resampler)->Unit(benchmark::kMillisecond);
BENCHMARK(LibSwResample)->Arg(32)->Arg(64)->Unit(benchmark::kMillisecond);
