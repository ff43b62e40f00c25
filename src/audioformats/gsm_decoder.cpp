#include "audioformats/gsm_decoder.h"

#include <algorithm>

// The standard's arithmetic: 16 bits that don't overflow, and fractions of 32768.
static int Limit(int value)
{
    return std::clamp(value, -32768, 32767);
}

static int Multiply(int a, int b)
{
    return (a * b + 16384) >> 15;
}

static std::array<int, 8> DecodeLogRatios(const std::array<int, 8>& codes)
{
    constexpr int kMiddles[] = {32, 32, 16, 16, 8, 8, 4, 4};
    constexpr int kOffsets[] = {0, 0, 2048, -2560, 94, -1792, -341, -1144};
    constexpr int kScales[] = {13107, 13107, 13107, 13107, 19223, 17476, 31454, 29708};
    std::array<int, 8> ratios;
    for (int i = 0; i < 8; i++)
        ratios[i] = Limit(2 * Multiply(kScales[i], Limit(((codes[i] - kMiddles[i]) << 10) - 2 * kOffsets[i])));
    return ratios;
}

// From the logarithm of the areas' ratio to the reflection, in three straight pieces.
static int Reflection(int log_ratio)
{
    const int size = std::min(std::abs(log_ratio), 32767);
    const int reflection = size < 11059 ? size << 1 : size < 20070 ? size + 11059 : Limit((size >> 2) + 26112);
    return log_ratio < 0 ? -reflection : reflection;
}

// What the vocal cords do: pulses, and what they did a moment ago.
void LGsmDecoder::Excite(const Frame::Part& part)
{
    constexpr int kFactors[] = {18431, 20479, 22527, 24575, 26623, 28671, 30719, 32767};
    constexpr int kGains[] = {3277, 11469, 21299, 32767};

    // The largest pulse is a number with an exponent.
    int exponent = part.largest > 15 ? (part.largest >> 3) - 1 : 0;
    int mantissa = part.largest - (exponent << 3);
    if (mantissa == 0) {
        exponent = -4;
        mantissa = 15;
    }
    for (; mantissa < 8; exponent--)
        mantissa = mantissa << 1 | 1;
    const int shift = 6 - exponent;

    if (part.lag >= kPart && part.lag <= kLongestLag)
        m_lag = part.lag;
    std::copy(m_excitation.begin() + kPart, m_excitation.end(), m_excitation.begin());
    int* const now = m_excitation.data() + kLongestLag;
    for (int i = 0; i < kPart; i++)
        now[i] = Multiply(kGains[part.gain], now[i - m_lag]);
    for (int i = 0; i < int(part.pulses.size()); i++) {
        const int pulse = Multiply(kFactors[mantissa - 8], (2 * part.pulses[i] - 7) << 12);
        int& sample = now[part.grid + 3 * i];
        sample = Limit(sample + (Limit(pulse + (1 << shift >> 1)) >> shift));
    }
}

// What the mouth makes of it.
void LGsmDecoder::Synthesize(const std::array<int, 8>& log_ratios, const int* in, int count, float*& out)
{
    std::array<int, 8> reflections;
    std::ranges::transform(log_ratios, reflections.begin(), Reflection);
    for (; count > 0; count--) {
        int sample = *in++;
        for (int i = 7; i >= 0; i--) {
            sample = Limit(sample - Multiply(reflections[i], m_filter[i]));
            m_filter[i + 1] = Limit(m_filter[i] + Multiply(reflections[i], sample));
        }
        m_filter[0] = sample;
        m_output =
            32 * sample + int((int64_t(m_output) * 880 + 512) >> 10); // gives the low tones back that the encoder took
        *out++ = float(m_output) / (1 << 19);
    }
}

void LGsmDecoder::DecodeFrame(const Frame& frame, float* out)
{
    const std::array<int, 8> before = m_log_ratios, now = DecodeLogRatios(frame.filter);
    const auto between = [&](auto mix) {
        std::array<int, 8> ratios;
        std::ranges::transform(before, now, ratios.begin(), mix);
        return ratios;
    };
    const auto synthesize = [&](const std::array<int, 8>& ratios, int first, int end) {
        Synthesize(ratios, m_excitation.data() + kLongestLag + first, end - first, out);
    };
    m_log_ratios = now;

    // The filter moves to its new shape in steps.
    Excite(frame.parts[0]);
    synthesize(between([](int a, int b) { return (a >> 2) + (b >> 2) + (a >> 1); }), 0, 13);
    synthesize(between([](int a, int b) { return (a >> 1) + (b >> 1); }), 13, 27);
    synthesize(between([](int a, int b) { return (a >> 2) + (b >> 2) + (b >> 1); }), 27, kPart);
    for (int i = 1; i < 4; i++) {
        Excite(frame.parts[i]);
        synthesize(now, 0, kPart);
    }
}
