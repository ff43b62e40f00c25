#pragma once

#include <cstddef>
#include <cstdint>

// How files hold samples that are not compressed. BE: the highest byte comes first.
enum class LPcmFormat : uint8_t {
    Int8,
    UInt8,
    Int16,
    Int16BE,
    Int24,
    Int24BE,
    Int32,
    Int32BE,
    Float32,
    Float32BE,
    Float64,
    Float64BE,
    ALaw,
    MuLaw,
};

int LBytesPerSample(LPcmFormat format);
float LPeakOf(LPcmFormat format); // the largest sample that can come

void LConvertPcmToFloat(LPcmFormat format, const void* in, size_t count, float* out);

// Rounded to the nearest, and limited to what the numbers hold.
void LConvertFloatToInt16(int16_t* out, const float* in, size_t count);
void LConvertFloatToInt32(int32_t* out, const float* in, size_t count);
