/*
 * Converts samples between the forms that files and outputs use and the program's floats. The
 * table kFacts holds size, peak and conversion loop for each LPcmFormat, and the public functions
 * look them up there by the format's number. Each loop is made from a template around a function
 * that decodes a single sample. The way back, to whole numbers, rounds and limits.
 */
#include "sound/pcm_samples.h"

#include "sound/levels.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

// Samples of whole numbers are parts of the largest one.
constexpr float kLargest8 = 127;
constexpr float kLargest16 = 32767;
// A double, because a float would round this to 2147483648.
constexpr double kLargest32 = 2147483647;
// The largest level of A-law: (248 + 256) << 6. Mu-law reaches 32124, thus about 0.996.
constexpr float kLargestG711 = 32256;

// Copied, since a sample in a byte buffer may lie at an address that its type doesn't allow.
template<class Number>
Number Load(const uint8_t* bytes)
{
    Number number;
    memcpy(&number, bytes, sizeof number);
    return number;
}

float FromInt8(const uint8_t* bytes)
{
    return float(int8_t(*bytes)) / kLargest8;
}

// 128 is silence. 255 becomes 1, and 0 becomes -128/127, slightly beyond -1.
float FromUInt8(const uint8_t* bytes)
{
    return float(*bytes - 128) / kLargest8;
}

float FromInt16(const uint8_t* bytes)
{
    return float(Load<int16_t>(bytes)) / kLargest16;
}

float FromInt16BE(const uint8_t* bytes)
{
    return float(int16_t(__builtin_bswap16(Load<uint16_t>(bytes)))) / kLargest16;
}

// The three bytes are the upper ones of 32 bits.
float FromInt24(const uint8_t* bytes)
{
    // With the top byte in the upper bits, the sign is already in its place. 00 00 80 becomes
    // -2147483648, and FF FF 7F becomes 2147483392, just below full scale.
    return float(int32_t(bytes[0] << 8 | bytes[1] << 16 | uint32_t(bytes[2]) << 24) / kLargest32);
}

float FromInt24BE(const uint8_t* bytes)
{
    return float(int32_t(bytes[2] << 8 | bytes[1] << 16 | uint32_t(bytes[0]) << 24) / kLargest32);
}

float FromInt32(const uint8_t* bytes)
{
    return float(Load<int32_t>(bytes) / kLargest32);
}

float FromInt32BE(const uint8_t* bytes)
{
    return float(int32_t(__builtin_bswap32(Load<uint32_t>(bytes))) / kLargest32);
}

// What is no number would spread through resampler and limiter.
float Finite(float sample)
{
    return std::isfinite(sample) ? sample : 0;
}

float FromFloat32(const uint8_t* bytes)
{
    return Finite(Load<float>(bytes));
}

float FromFloat32BE(const uint8_t* bytes)
{
    return Finite(std::bit_cast<float>(__builtin_bswap32(Load<uint32_t>(bytes))));
}

float FromFloat64(const uint8_t* bytes)
{
    // Checked after the narrowing, as a double too large for a float becomes infinite by it.
    return Finite(float(Load<double>(bytes)));
}

float FromFloat64BE(const uint8_t* bytes)
{
    return Finite(float(std::bit_cast<double>(__builtin_bswap64(Load<uint64_t>(bytes)))));
}

// ITU-T G.711: a sign, three bits of exponent and four of mantissa.
float FromALaw(const uint8_t* bytes)
{
    // A-law is stored with every other bit inverted. 0xAA becomes 0xFF: exponent 7, mantissa 248,
    // level 32256, thus 1. A set sign bit means positive here, unlike in mu-law.
    const int code = *bytes ^ 0x55;
    const int exponent = code >> 4 & 7;
    const int mantissa = (code & 15) << 4 | 8;
    const int level = exponent == 0 ? mantissa : (mantissa + 256) << (exponent - 1);
    return float(code & 0x80 ? level : -level) / kLargestG711;
}

float FromMuLaw(const uint8_t* bytes)
{
    // Mu-law is stored with all bits inverted. 0xFF becomes 0, whose level is 132 - 132 = 0; 0x80
    // becomes 0x7F, whose level is (252 << 7) - 132 = 32124.
    const int code = uint8_t(~*bytes);
    constexpr int kBias = 132;
    const int level = (((code & 15) << 3 | kBias) << (code >> 4 & 7)) - kBias;
    return float(code & 0x80 ? -level : level) / kLargestG711;
}

// The converter is a template argument, so the table's pointer is called once for a whole buffer
// and not for each sample.
template<int kSize, float (*kConvert)(const uint8_t*)>
void ConvertAll(const uint8_t* in, size_t count, float* out)
{
    for (size_t i = 0; i < count; i++)
        out[i] = kConvert(in + i * kSize);
}

struct Facts {
    int bytes_per_sample;
    float peak;
    void (*convert)(const uint8_t* in, size_t count, float* out);
};

template<int kSize, float (*kConvert)(const uint8_t*)>
constexpr Facts FactsOf(float peak = kSoundFullScale)
{
    return {kSize, peak, ConvertAll<kSize, kConvert>};
}

// In the order of LPcmFormat.
constexpr Facts kFacts[] = {
    FactsOf<1, FromInt8>(),
    FactsOf<1, FromUInt8>(),
    FactsOf<2, FromInt16>(),
    FactsOf<2, FromInt16BE>(),
    FactsOf<3, FromInt24>(),
    FactsOf<3, FromInt24BE>(),
    FactsOf<4, FromInt32>(),
    FactsOf<4, FromInt32BE>(),
    FactsOf<4, FromFloat32>(kNoFirmPeak),
    FactsOf<4, FromFloat32BE>(kNoFirmPeak),
    FactsOf<8, FromFloat64>(kNoFirmPeak),
    FactsOf<8, FromFloat64BE>(kNoFirmPeak),
    FactsOf<1, FromALaw>(),
    FactsOf<1, FromMuLaw>(),
};

} // namespace

int LBytesPerSample(LPcmFormat format)
{
    // The format is the index itself, without a check: a new one needs its row at the same place
    // in kFacts.
    return kFacts[int(format)].bytes_per_sample;
}

float LPeakOf(LPcmFormat format)
{
    return kFacts[int(format)].peak;
}

void LConvertPcmToFloat(LPcmFormat format, const void* in, size_t count, float* out)
{
    kFacts[int(format)].convert(static_cast<const uint8_t*>(in), count, out);
}

void LConvertFloatToInt16(int16_t* out, const float* in, size_t count)
{
    for (size_t i = 0; i < count; i++) {
        const float number = in[i] * kLargest16;
        // The cast cuts towards zero, so half a step away from zero is added first: 16383.5
        // becomes 16384, and -16383.5 becomes -16384.
        const float rounded = number + (number < 0 ? -0.5f : 0.5f);
        // The limit comes first in std::max, so that a sample which is no number becomes -32768
        // and not an undefined cast.
        out[i] = int16_t(int32_t(std::min(std::max(-32768.f, rounded), 32767.f)));
    }
}

// In double precision: a float can't hold the largest number, and the next one is too large.
void LConvertFloatToInt32(int32_t* out, const float* in, size_t count)
{
    for (size_t i = 0; i < count; i++) {
        const double number = in[i] * kLargest32;
        const double rounded = number + (number < 0 ? -0.5 : 0.5);
        // Full scale becomes 2147483647.5 by the rounding and is brought back to 2147483647 here.
        out[i] = int32_t(std::min(std::max(-kLargest32 - 1, rounded), kLargest32));
    }
}
