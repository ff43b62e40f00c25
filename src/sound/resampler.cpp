#include "sound/resampler.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <numeric>
#include <vector>

namespace {

// A sample between those of the input is the sum of the nearest ones, each weighed by its distance.
constexpr int kTaps = 63;
constexpr int kCentre = kTaps / 2;
constexpr int kRow = kTaps + 1; // a last weight of 0 makes it a multiple of what the processor takes at once
constexpr int64_t kBlock = 8192;

// The output goes through the input in steps of step/phases frames, so it meets this many distances.
struct LPolyphaseFilter {
    int64_t phases;
    int64_t step;
    struct alignas(64) Row {
        float weights[kRow];
    };
    std::vector<Row> rows; // one for each phase
};

double Bessel(double x) // I0, good enough for the small x that come here
{
    const double y = x * x / 4;
    double term = 1, sum = 1;
    for (int k = 1; k <= 6; k++) {
        term *= y / (k * k);
        sum += term;
    }
    return sum;
}

// A low-pass with a Kaiser window.
LPolyphaseFilter LDesignPolyphaseFilter(int32_t input_rate, int32_t output_rate)
{
    const int64_t common = std::gcd(input_rate, output_rate);
    LPolyphaseFilter filter{output_rate / common, input_rate / common, {}};

    const bool is_raised = output_rate > input_rate;
    const double beta = is_raised ? 5.6 : 4.538;
    const double cut_off = is_raised ? 0.975 : double(output_rate) / input_rate - 0.046875;
    filter.rows.resize(filter.phases);
    for (int64_t phase = 0; phase < filter.phases; phase++) {
        for (int tap = 0; tap < kTaps; tap++) {
            const double distance = tap - kCentre - double(phase) / filter.phases;
            const double angle = std::numbers::pi * cut_off * distance;
            const double across = distance / (kCentre + 1);
            const double window = Bessel(beta * std::sqrt(1 - across * across)) / Bessel(beta);
            filter.rows[phase].weights[tap] = cut_off * window * (distance == 0 ? 1 : std::sin(angle) / angle);
        }
    }
    return filter;
}

// What the processor takes at once: newer ones more.
using FourFloats = float __attribute__((vector_size(16)));
using EightFloats = float __attribute__((vector_size(32)));
using SixteenFloats = float __attribute__((vector_size(64)));

[[gnu::always_inline]] inline FourFloats Fold(const FourFloats& a)
{
    return a;
}

[[gnu::always_inline]] inline FourFloats Fold(const EightFloats& a)
{
    return __builtin_shufflevector(a, a, 0, 1, 2, 3) + __builtin_shufflevector(a, a, 4, 5, 6, 7);
}

[[gnu::always_inline]] inline FourFloats Fold(const SixteenFloats& a)
{
    const EightFloats half = __builtin_shufflevector(a, a, 0, 1, 2, 3, 4, 5, 6, 7) +
                             __builtin_shufflevector(a, a, 8, 9, 10, 11, 12, 13, 14, 15);
    return Fold(half);
}

[[gnu::always_inline]] inline FourFloats SumOfEach(FourFloats a, FourFloats b, FourFloats c, FourFloats d)
{
    const FourFloats ab = __builtin_shufflevector(a, b, 0, 1, 4, 5) + __builtin_shufflevector(a, b, 2, 3, 6, 7);
    const FourFloats cd = __builtin_shufflevector(c, d, 0, 1, 4, 5) + __builtin_shufflevector(c, d, 2, 3, 6, 7);
    return __builtin_shufflevector(ab, cd, 0, 2, 4, 6) + __builtin_shufflevector(ab, cd, 1, 3, 5, 7);
}

// Weighs the samples at one or four places, which takes the weights from memory only once.
template<class Floats, int places>
[[gnu::always_inline]] inline void Weigh(
    const float* weights, const float* samples, int64_t sample_distance, float* out, int64_t out_distance)
{
    Floats sums[places]{};
#pragma GCC unroll 16
    for (int i = 0; i < kRow; i += sizeof(Floats) / sizeof(float)) {
        Floats weight, sample;
        memcpy(&weight, weights + i, sizeof weight);
#pragma GCC unroll 4
        for (int place = 0; place < places; place++) {
            memcpy(&sample, samples + place * sample_distance + i, sizeof sample);
            sums[place] += weight * sample;
        }
    }
    const FourFloats each =
        SumOfEach(Fold(sums[0]), Fold(sums[1 % places]), Fold(sums[2 % places]), Fold(sums[3 % places]));
    for (int place = 0; place < places; place++)
        out[place * out_distance] = each[place];
}

struct Division {
    int64_t quotient;
    int64_t rest; // never negative
};

Division Divide(int64_t value, int64_t by)
{
    const int64_t rest = value % by;
    return rest < 0 ? Division{value / by - 1, rest + by} : Division{value / by, rest};
}

// value * factor / divisor, where the product would be too large.
Division Scale(int64_t value, int64_t factor, int64_t divisor)
{
    const Division whole = Divide(value, divisor);
    const Division part = Divide(whole.rest * factor, divisor);
    return {whole.quotient * factor + part.quotient, part.rest};
}

class LResamplerFilter : public LSoundFilter {
public:
    LResamplerFilter(const LSoundSource& input, int32_t sample_rate)
        : LSoundFilter(input, sample_rate, input->GetChannels(), input->GetPeak() * (input->GetPeak() <= 8 ? 2 : 1))
        , m_filter(LDesignPolyphaseFilter(input->GetSampleRate(), sample_rate))
        , m_block(GetChannels() * kBlock)
        , m_history(GetChannels() * kHistory)
    {
    }

    void Read(float* buffer, int64_t frames) override
    {
        float* const end = buffer + frames * GetChannels();
        const int64_t silent = std::min(frames, m_before_start);
        buffer = std::fill_n(buffer, silent * GetChannels(), 0.f);
        m_before_start -= silent;
        while (buffer < end) {
            if (m_filled - m_first < kRow)
                Refill();
            buffer = ProduceQuickest(buffer, end);
        }
        // The filter would let the last frames sound on.
        if (!m_input->IsPending()) {
            const int64_t behind_end = std::clamp<int64_t>(GetPosition() - GetLength(), 0, frames);
            std::fill(end - behind_end * GetChannels(), end, 0.f);
        }
    }

    LSoundTime GetPosition() const override
    {
        const int64_t centre = m_input->GetPosition() - (m_filled - m_first) + kCentre;
        const Division position = Scale(centre, m_filter.phases, m_filter.step);
        return position.quotient + (position.rest + m_phase) / m_filter.step - m_before_start;
    }

    // While the input grows, what needs frames that are still to come doesn't count.
    LSoundTime GetLength() const override
    {
        const int64_t missing = m_input->IsPending() ? kCentre + 2 : 0;
        const int64_t length = m_input->GetLength() - missing;
        return std::max<int64_t>(Scale(length, m_filter.phases, m_filter.step).quotient - (missing ? 1 : 0), 0);
    }

    void Seek(LSoundTime frame) override
    {
        m_before_start = std::max<int64_t>(-frame, 0);
        const Division centre = Scale(frame + m_before_start, m_filter.step, m_filter.phases);
        m_input->Seek(centre.quotient - kCentre);
        m_phase = centre.rest;
        m_first = m_filled = 0;
    }

private:
    static constexpr int64_t kHistory = kBlock + kRow;

    // As many frames as can be made of the history. Answers where the next one goes.
    template<class Floats>
    [[gnu::always_inline]] float* Produce(float* buffer, const float* end)
    {
        constexpr int kPlaces = 4;
        const int64_t round = m_filter.phases * GetChannels(); // then the same phases come again
        while (end - buffer >= kPlaces * round && m_filled - m_first >= kPlaces * m_filter.step + kRow) {
            ProduceFrames<Floats, kPlaces>(buffer, buffer + round);
            buffer += kPlaces * round;
            m_first += (kPlaces - 1) * m_filter.step;
        }
        return ProduceFrames<Floats, 1>(buffer, end);
    }

    // With each frame also those of the next rounds, when there are several places.
    template<class Floats, int places>
    [[gnu::always_inline]] float* ProduceFrames(float* buffer, const float* end)
    {
        const int channels = GetChannels();
        const int64_t whole_step = m_filter.step / m_filter.phases;
        const int64_t rest_of_step = m_filter.step % m_filter.phases;
        int64_t first = m_first;
        int64_t phase = m_phase;
        while (buffer < end && m_filled - first >= kRow) {
            for (int channel = 0; channel < channels; channel++)
                Weigh<Floats, places>(m_filter.rows[phase].weights, &m_history[channel * kHistory + first],
                    m_filter.step, buffer++, m_filter.phases * channels);
            first += whole_step;
            phase += rest_of_step;
            if (phase >= m_filter.phases) {
                phase -= m_filter.phases;
                first++;
            }
        }
        m_first = first;
        m_phase = phase;
        return buffer;
    }

#ifdef __x86_64__
    float* ProduceQuickest(float* buffer, const float* end)
    {
        return m_has_avx512 ? ProduceWithAvx512(buffer, end)
               : m_has_avx  ? ProduceWithAvx(buffer, end)
                            : Produce<FourFloats>(buffer, end);
    }

    [[gnu::target("avx2,fma")]] float* ProduceWithAvx(float* buffer, const float* end)
    {
        return Produce<EightFloats>(buffer, end);
    }

    [[gnu::target("avx512f,avx512vl")]] float* ProduceWithAvx512(float* buffer, const float* end)
    {
        return Produce<SixteenFloats>(buffer, end);
    }

    const bool m_has_avx = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma");
    const bool m_has_avx512 = __builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512vl");
#else
    float* ProduceQuickest(float* buffer, const float* end) { return Produce<FourFloats>(buffer, end); }
#endif

    [[gnu::always_inline]] static void TakeChannel(float* out, const float* interleaved, int channels, int64_t frames)
    {
        for (int64_t i = 0; i < frames; i++)
            out[i] = interleaved[i * channels];
    }

    // Keeps what is still needed and reads on behind it.
    void Refill()
    {
        const int64_t kept = m_filled - m_first;
        int64_t wanted = kBlock;
        if (m_input->IsPending()) {
            const int64_t there = m_input->GetLength() - m_input->GetPosition();
            wanted = there > 0 ? std::min(there, kBlock) : kRow;
        }
        m_input->Read(m_block.data(), wanted);

        const int channels = GetChannels();
        for (int channel = 0; channel < channels; channel++) {
            float* const history = &m_history[channel * kHistory];
            std::copy_n(history + m_first, kept, history);
            if (channels == 2) // is quicker when the compiler knows it
                TakeChannel(history + kept, &m_block[channel], 2, wanted);
            else
                TakeChannel(history + kept, &m_block[channel], channels, wanted);
        }
        m_first = 0;
        m_filled = kept + wanted;
    }

    LPolyphaseFilter m_filter;
    std::vector<float> m_block;   // as the input gives it
    std::vector<float> m_history; // one channel after the other
    int64_t m_first = 0;          // of the frames in the history that the next one is made of
    int64_t m_filled = kCentre;   // before the first frame there is silence
    int64_t m_phase = 0;
    int64_t m_before_start = 0; // frames that are silent
};

} // namespace

LSoundSource LResamplerPlugin::CreateFilter(const LSoundSource& input) const
{
    if (input->GetError() != kSoundHealthy)
        return LSoundSource();
    if (input->GetSampleRate() == m_sample_rate)
        return input;
    // So few taps can't bring it down much at once.
    if (m_sample_rate <= input->GetSampleRate() / 4)
        return CreateFilter(LResamplerPlugin(2 * m_sample_rate).CreateFilter(input));
    return LSoundSource(std::make_shared<LResamplerFilter>(input, m_sample_rate));
}
