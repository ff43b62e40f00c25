#include "image/buffers/smooth_scaling.h"

#include "image/buffers/packed_pixels.h"
#include "image/buffers/vectorised.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <memory>
#include <numbers>
#include <vector>

// Every new pixel is a weighted sum of old ones: first down the columns, then along the rows. Both steps add weighted
// rows of numbers, because that is what processors do fastest; for the second step the picture is turned so that the
// pixels of one column follow each other.
//
// Numbers have 16 bits: bytes with 7 more bits at first, with 6 after the first step and 5 after the second. Weights
// are fractions of 2^14.

namespace {

constexpr int kWeightBits = 14;
constexpr int kGroup = 4; // rows that are added at once

double Lanczos(double x)
{
    constexpr int lobes = 3;
    if (x == 0)
        return 1;
    if (std::abs(x) >= lobes)
        return 0;
    // sinc(x) sinc(x / 3), with sin(3 a) = 3 sin(a) - 4 sin(a)^3
    const double angle = std::numbers::pi * x / lobes;
    const double square = std::sin(angle) * std::sin(angle);
    return (square - 4.0 / 3 * square * square) / (angle * angle);
}

// Which old positions a new one is made of, along one side of the picture.
class Weights {
public:
    Weights(int old_size, int new_size) : m_old_size(old_size)
    {
        const double step = double(old_size) / new_size;
        const double width = std::max(1.0, step);
        const int within_reach = std::ceil(2 * 3 * width - 1e-9);
        m_count = (within_reach + kGroup - 1) / kGroup * kGroup;
        m_first.resize(new_size);
        m_weights.resize(size_t(new_size) * m_count);
        std::vector<double> exact(m_count);
        for (int i = 0; i < new_size; ++i) {
            const double centre = (i + 0.5) * step - 0.5;
            m_first[i] = int(std::ceil(centre - 3 * width));
            double sum = 0;
            for (int k = 0; k < m_count; ++k)
                sum += exact[k] = Lanczos((m_first[i] + k - centre) / width);
            // Rounds the running total, so that the weights add up to exactly one.
            double total = 0;
            int rounded_total = 0;
            for (int k = 0; k < m_count; ++k) {
                total += exact[k] / sum;
                const int rounded = std::lround(total * (1 << kWeightBits));
                m_weights[size_t(i) * m_count + k] = rounded - rounded_total;
                rounded_total = rounded;
            }
        }
    }

    bool AreFor(int old_size, int new_size) const { return m_old_size == old_size && int(m_first.size()) == new_size; }
    int Count() const { return m_count; }
    const int16_t* Of(int i) const { return &m_weights[size_t(i) * m_count]; }
    int Position(int i, int k) const { return std::clamp(m_first[i] + k, 0, m_old_size - 1); }

private:
    int m_old_size;
    int m_count;
    std::vector<int> m_first;
    std::vector<int16_t> m_weights;
};

// Films scale one picture after the other in the same way: each thread keeps the weights for the sides of all planes.
std::shared_ptr<const Weights> FindWeights(int old_size, int new_size)
{
    thread_local std::array<std::shared_ptr<const Weights>, 4> recent;
    thread_local size_t oldest = 0;
    for (const auto& weights : recent) {
        if (weights && weights->AreFor(old_size, new_size))
            return weights;
    }
    return recent[oldest++ % recent.size()] = std::make_shared<Weights>(old_size, new_size);
}

// Written so that compilers see the processor's rounding multiplication in it.
inline int16_t Multiply(int16_t value, int16_t weight)
{
    return ((value * weight >> 14) + 1) >> 1;
}

// Adds four rows to the sum, or begins it with them.
L_VECTORISED
void AddRows(bool begin, int16_t* __restrict sum, int count, const std::array<const int16_t*, kGroup>& rows,
    const int16_t* weights)
{
    const int16_t* __restrict row0 = rows[0];
    const int16_t* __restrict row1 = rows[1];
    const int16_t* __restrict row2 = rows[2];
    const int16_t* __restrict row3 = rows[3];
    const int16_t weight0 = weights[0];
    const int16_t weight1 = weights[1];
    const int16_t weight2 = weights[2];
    const int16_t weight3 = weights[3];
    for (int i = 0; i < count; ++i)
        sum[i] = (begin ? 0 : sum[i]) + Multiply(row0[i], weight0) + Multiply(row1[i], weight1) +
                 Multiply(row2[i], weight2) + Multiply(row3[i], weight3);
}

// find_row(position) gives the row of numbers there.
template<class FindRow>
void AddWeighted(int16_t* sum, int count, const Weights& weights, int i, FindRow find_row)
{
    for (int k = 0; k < weights.Count(); k += kGroup) {
        std::array<const int16_t*, kGroup> rows;
        for (int n = 0; n < kGroup; ++n)
            rows[n] = find_row(weights.Position(i, k + n));
        AddRows(k == 0, sum, count, rows, weights.Of(i) + k);
    }
}

L_VECTORISED
void WidenBytes(const uint8_t* __restrict bytes, int16_t* __restrict numbers, int count)
{
    for (int i = 0; i < count; ++i)
        numbers[i] = bytes[i] << 7;
}

L_VECTORISED
void NarrowToBytes(const int16_t* __restrict numbers, uint8_t* __restrict bytes, int count)
{
    for (int i = 0; i < count; ++i)
        bytes[i] = std::clamp((numbers[i] + 16) >> 5, 0, 255);
}

// Pixels with alpha: colours are weighed by it on the way in, and freed from it on the way out.
L_VECTORISED
void WidenPixels(const uint8_t* __restrict bgra, int16_t* __restrict numbers, int count)
{
    for (int i = 0; i < count; i += 4) {
        const uint32_t alpha = bgra[i + 3];
        for (int c = 0; c < 3; ++c)
            numbers[i + c] = (bgra[i + c] * alpha * 0x8081 + 0x8000) >> 16; // 128 / 255 of the product
        numbers[i + 3] = alpha << 7;
    }
}

void NarrowToPixels(const int16_t* numbers, uint8_t* bgra, int count)
{
    for (int i = 0; i < count; i += 4) {
        const int alpha = numbers[i + 3];
        for (int c = 0; c < 3; ++c)
            bgra[i + c] = alpha > 0 ? std::clamp((numbers[i + c] * 255 + alpha / 2) / alpha, 0, 255) : 0;
        bgra[i + 3] = std::clamp((alpha + 16) >> 5, 0, 255);
    }
}

struct Plane {
    uint8_t* data;
    size_t stride;
    int width, height;

    uint8_t* Row(int y) const { return data + y * stride; }
};

L_VECTORISED
bool IsOpaque(const uint8_t* bgra, int count)
{
    uint32_t common = 0xFF000000;
    for (int i = 0; i < count; i += 4)
        common &= LLoad<uint32_t>(bgra + i);
    return common == 0xFF000000;
}

// A row of numbers that starts with a cache line, as vectors like it.
template<int length>
struct alignas(64) Numbers : std::array<int16_t, length> {
};

using EightNumbers = int16_t __attribute__((vector_size(16)));
using SixteenBytes = uint8_t __attribute__((vector_size(16)));

inline void Interleave(EightNumbers a, EightNumbers b, EightNumbers* out)
{
    out[0] = __builtin_shufflevector(a, b, 0, 8, 1, 9, 2, 10, 3, 11);
    out[1] = __builtin_shufflevector(a, b, 4, 12, 5, 13, 6, 14, 7, 15);
}

inline void Interleave(SixteenBytes a, SixteenBytes b, SixteenBytes* out)
{
    out[0] = __builtin_shufflevector(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
    out[1] = __builtin_shufflevector(a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31);
}

// Makes columns of the rows of a square. Each round takes one number of the upper half, then one of the lower.
template<class Row, size_t size>
void Turn(std::array<Row, size>& square)
{
    for (size_t round = 1; round < size; round *= 2) {
        std::array<Row, size> mixed;
        for (size_t i = 0; i < size / 2; ++i)
            Interleave(square[i], square[i + size / 2], &mixed[2 * i]);
        square = mixed;
    }
}

// Makes some rows at a time, and of these strips of columns, so that the numbers stay in the processor's cache.
template<int channels>
class PlaneScaler {
public:
    PlaneScaler(const Plane& from, const Plane& to, bool has_alpha)
        : m_from(from)
        , m_to(to)
        , m_has_alpha(has_alpha)
        , m_down_weights(FindWeights(from.height, to.height))
        , m_across_weights(FindWeights(from.width, to.width))
        , m_columns(from.width + kTurnedRows)
    {
    }

    bool Run() // false when there is alpha after all
    {
        for (int top = 0; top < m_to.height; top += kRowsAtOnce) {
            const int bottom = std::min(top + kRowsAtOnce, m_to.height);
            for (int left = 0; left < m_from.width; left += kStripWidth) {
                if (!ScaleDown(top, bottom, left, std::min(kStripWidth, m_from.width - left)))
                    return false;
            }
            ScaleAcross(top, bottom);
        }
        return true;
    }

private:
    static constexpr int kColumnLength = 128;
    static constexpr int kRowsAtOnce = kColumnLength / channels;
    static constexpr int kStripWidth = 128;
    static constexpr int kStripLength = kStripWidth * channels;
    static constexpr int kTurnedRows = channels == 1 ? 8 : 1; // at once
    static constexpr int kTurnedColumns = channels == 1 ? 16 : 1;

    bool Widen(int first_row, int last_row, int left, int length)
    {
        m_strip.resize(last_row - first_row + 1);
        for (int y = first_row; y <= last_row; ++y) {
            const uint8_t* bytes = m_from.Row(y) + left * channels;
            constexpr int ahead = 16; // processors do not foresee steps from row to row
            for (int i = 0; i < length && y + ahead <= last_row; i += 64)
                __builtin_prefetch(bytes + ahead * m_from.stride + i);
            (m_has_alpha ? WidenPixels : WidenBytes)(bytes, m_strip[y - first_row].data(), length);
            if (channels == 4 && !m_has_alpha && !IsOpaque(bytes, length))
                return false;
        }
        return true;
    }

    bool ScaleDown(int top, int bottom, int left, int width)
    {
        const int length = width * channels;
        const int first_row = m_down.Position(top, 0);
        const int last_row = m_down.Position(bottom - 1, m_down.Count() - 1);
        if (!Widen(first_row, last_row, left, length))
            return false;
        std::array<Numbers<kStripLength>, kTurnedRows> rows;
        for (int y = top; y < bottom; ++y) {
            const int waiting = (y - top) % kTurnedRows;
            AddWeighted(
                rows[waiting].data(), length, m_down, y, [&](int old_y) { return m_strip[old_y - first_row].data(); });
            if (waiting == kTurnedRows - 1 || y == bottom - 1)
                TurnRows(rows, left, width, y - top - waiting);
        }
        return true;
    }

    // Several pixels at once, where they are single numbers.
    void TurnRows(const std::array<Numbers<kStripLength>, kTurnedRows>& rows, int left, int width, int first)
    {
        if constexpr (channels == 1) {
            for (int x = 0; x < width; x += kTurnedRows) {
                std::array<EightNumbers, kTurnedRows> square;
                for (int i = 0; i < kTurnedRows; ++i)
                    memcpy(&square[i], &rows[i][x], sizeof square[i]);
                Turn(square);
                for (int i = 0; i < kTurnedRows; ++i)
                    memcpy(&m_columns[left + x + i][first], &square[i], sizeof square[i]);
            }
        } else {
            for (int x = 0; x < width; ++x)
                std::copy_n(&rows[0][x * channels], channels, &m_columns[left + x][first * channels]);
        }
    }

    void ScaleAcross(int top, int bottom)
    {
        std::array<std::array<uint8_t, kColumnLength>, kTurnedColumns> pixels;
        for (int x = 0; x < m_to.width; ++x) {
            const int waiting = x % kTurnedColumns;
            Numbers<kColumnLength> column;
            AddWeighted(column.data(), kColumnLength, m_across, x, [&](int old_x) { return m_columns[old_x].data(); });
            (m_has_alpha ? NarrowToPixels : NarrowToBytes)(column.data(), pixels[waiting].data(), kColumnLength);
            if (waiting == kTurnedColumns - 1 || x == m_to.width - 1)
                TurnColumns(pixels, x - waiting, waiting + 1, top, bottom);
        }
    }

    void TurnColumns(const std::array<std::array<uint8_t, kColumnLength>, kTurnedColumns>& pixels, int left, int width,
        int top, int bottom)
    {
        if constexpr (channels == 1) {
            for (int first = top; first < bottom; first += kTurnedColumns) {
                std::array<SixteenBytes, kTurnedColumns> square;
                for (int i = 0; i < kTurnedColumns; ++i)
                    memcpy(&square[i], &pixels[i][first - top], sizeof square[i]);
                Turn(square);
                for (int y = first; y < std::min(first + kTurnedColumns, bottom); ++y)
                    memcpy(m_to.Row(y) + left, &square[y - first], width);
            }
        } else {
            for (int y = top; y < bottom; ++y)
                std::copy_n(&pixels[0][(y - top) * channels], channels, m_to.Row(y) + left * channels);
        }
    }

    const Plane m_from;
    const Plane m_to;
    const bool m_has_alpha;
    const std::shared_ptr<const Weights> m_down_weights;
    const std::shared_ptr<const Weights> m_across_weights;
    const Weights& m_down = *m_down_weights;
    const Weights& m_across = *m_across_weights;
    std::vector<Numbers<kStripLength>> m_strip;    // old rows
    std::vector<Numbers<kColumnLength>> m_columns; // new rows, turned
};

Plane GetPlane(const LImageBuffer& picture, int plane)
{
    const LImageFormat& format = picture.GetFormat();
    return {const_cast<uint8_t*>(picture.GetData(plane)), format.strides[plane], format.GetPlaneWidth(plane),
        format.GetPlaneHeight(plane)};
}

// Then the weights become so small that rounding shows.
bool IsMuchLarger(const LImageFormat& from, const LImageFormat& to)
{
    return from.width / 8 > to.width || from.height / 8 > to.height;
}

} // namespace

bool LScaleLanczos(LImageBuffer& destination, const LImageBuffer& source)
{
    const LPixelFormat format = source.GetPixelFormat();
    if (!source.IsValid() || !destination.Create() || destination.GetPixelFormat() != format)
        return false;
    if (destination.GetFormat().IsSameSize(source.GetFormat()))
        return destination.CopyPixels(source);
    if (IsMuchLarger(source.GetFormat(), destination.GetFormat())) {
        LImageFormat halfway = source.GetFormat();
        halfway.SetFormatAndSize(format, std::min(source.GetWidth(), 4 * destination.GetWidth()),
            std::min(source.GetHeight(), 4 * destination.GetHeight()));
        LImageBuffer between(halfway);
        return LScaleLanczos(between, source) && LScaleLanczos(destination, between);
    }
    if (format == LPixelFormat::BGRA32) {
        const Plane from = GetPlane(source, 0);
        const Plane to = GetPlane(destination, 0);
        return PlaneScaler<4>(from, to, false).Run() || PlaneScaler<4>(from, to, true).Run();
    }
    if (format != LPixelFormat::YUV420 && format != LPixelFormat::YUV420Full)
        return false;
    for (int plane = 0; plane < 3; ++plane)
        PlaneScaler<1>(GetPlane(source, plane), GetPlane(destination, plane), false).Run();
    return true;
}
