#include "video/filters/hdr_filter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <future>
#include <thread>
#include <vector>

namespace {

constexpr float kPaper = 203; // cd/m2: so bright is white paper in an HDR picture
constexpr int kSteps = 2048;

using Table = std::array<float, kSteps + 1>;

Table MakeTable(float (*function)(float))
{
    Table table;
    for (int i = 0; i <= kSteps; i++)
        table[size_t(i)] = function(float(i) / kSteps);
    return table;
}

float LookUp(const Table& table, float value)
{
    return table[size_t(std::clamp(value, 0.f, 1.f) * kSteps + 0.5f)];
}

// "Hybrid log-gamma": the light of the scene, of which the brightest is 1.
float LightOfHlg(float signal)
{
    constexpr float kA = 0.17883277f, kB = 0.28466892f, kC = 0.55991073f;
    return signal <= 0.5f ? signal * signal / 3 : (std::exp((signal - kC) / kA) + kB) / 12;
}

// "Perceptual quantizer": the light of the screen, in papers.
float LightOfPq(float signal)
{
    constexpr float kM1 = 0.15930176f, kM2 = 78.84375f, kC1 = 0.8359375f, kC2 = 18.8515625f, kC3 = 18.6875f;
    const float root = std::pow(signal, 1 / kM2);
    return 10000 / kPaper * std::pow(std::max(root - kC1, 0.f) / (kC2 - kC3 * root), 1 / kM1);
}

// From the root of a light, because the eye tells dark ones better apart.
float SignalOf(float root_of_light)
{
    return std::pow(root_of_light, 2 / 2.4f);
}

// How much brighter a screen of 1000 cd/m2 shows the light of a scene, by the root of that.
float BrightnessOf(float root_of_light)
{
    return 1000 / kPaper * std::pow(root_of_light, 0.4f);
}

// Light up to this stays as it is. What is brighter gets the room that is left.
float Compress(float light)
{
    constexpr float kKept = 0.75f;
    const float rest = (light - kKept) / (1 - kKept);
    return light <= kKept ? light : kKept + (1 - kKept) * rest / (1 + rest);
}

struct Yuv {
    float y, u, v; // 0 to 1, and -0.5 to 0.5 twice
};

class Converter {
public:
    explicit Converter(LHdrCurve curve)
        : m_is_hlg(curve == LHdrCurve::HybridLogGamma), m_lights(MakeTable(m_is_hlg ? LightOfHlg : LightOfPq))
    {
        for (int luma = 0; luma < 256; luma++)
            m_grays[size_t(luma)] = 219 * Convert({float(luma - 16) / 219, 0, 0}).y + 16.5f;
    }

    // One row of colours with its two of brightness. The four pixels of a colour may be of different brightness.
    void ConvertRow(LImageBuffer& image, int32_t row) const
    {
        const int32_t width = image.GetWidth(), first = 2 * row, end = std::min(first + 2, image.GetHeight());
        const uint8_t* const above = image.GetRow(first);
        const uint8_t* const below = image.GetRow(end - 1);
        uint8_t* const u = image.GetRow(row, 1);
        uint8_t* const v = image.GetRow(row, 2);
        std::vector<float> beside_gray(size_t(image.GetFormat().GetChromaWidth()));
        for (size_t i = 0; i < beside_gray.size(); i++) {
            const size_t left = 2 * i, right = std::min(left + 1, size_t(width - 1));
            const int luma = (above[left] + above[right] + below[left] + below[right] + 2) / 4;
            const Yuv color = Convert({float(luma - 16) / 219, float(u[i] - 128) / 224, float(v[i] - 128) / 224});
            beside_gray[i] = 219 * color.y + 16.5f - m_grays[size_t(luma)];
            u[i] = uint8_t(224 * color.u + 128.5f);
            v[i] = uint8_t(224 * color.v + 128.5f);
        }
        for (int32_t y = first; y < end; y++) {
            uint8_t* const luma = image.GetRow(y);
            for (int32_t x = 0; x < width; x++)
                luma[x] = uint8_t(std::clamp(m_grays[luma[x]] + beside_gray[size_t(x) / 2], 16.f, 235.f));
        }
    }

private:
    Yuv Convert(Yuv from) const
    {
        // BT.2020
        float r = LookUp(m_lights, from.y + 1.4746f * from.v);
        float g = LookUp(m_lights, from.y - 0.16455f * from.u - 0.57135f * from.v);
        float b = LookUp(m_lights, from.y + 1.8814f * from.u);
        float brightness = m_is_hlg ? LookUp(m_brightness, std::sqrt(0.2627f * r + 0.678f * g + 0.0593f * b)) : 1;
        const float brightest = std::max({r, g, b}) * brightness;
        if (brightest > 0)
            brightness *= Compress(brightest) / brightest;
        // BT.709
        const auto signal = [&](float red, float green, float blue) {
            return LookUp(m_signals, std::sqrt(std::max(brightness * (red * r + green * g + blue * b), 0.f)));
        };
        const float red = signal(1.6605f, -0.5876f, -0.0728f), green = signal(-0.1246f, 1.1329f, -0.0083f),
                    blue = signal(-0.0182f, -0.1006f, 1.1187f);
        const float y = 0.2126f * red + 0.7152f * green + 0.0722f * blue;
        return {y, (blue - y) / 1.8556f, (red - y) / 1.5748f};
    }

    const bool m_is_hlg;
    const Table m_lights, m_brightness = MakeTable(BrightnessOf), m_signals = MakeTable(SignalOf);
    std::array<float, 256> m_grays = {}; // what becomes of them, by their luma
};

} // namespace

LHdrFilter::LHdrFilter(LVideoSource upstream, LHdrCurve curve) : LPictureFilter(std::move(upstream)), m_curve(curve)
{
    m_description.format.colors = LColorStandard::BT709;
}

LVideoError LHdrFilter::Change(LVideoFrame& frame) const
{
    static const Converter hlg(LHdrCurve::HybridLogGamma), pq(LHdrCurve::PerceptualQuantizer);
    const Converter& converter = m_curve == LHdrCurve::HybridLogGamma ? hlg : pq;
    LImageBuffer& image = frame.GetImage();
    if (image.GetPixelFormat() != LPixelFormat::YUV420)
        return kVideoNotConverted;
    if (!image.MakeWritable())
        return kVideoFilterFailed;
    image.SetColors(LColorStandard::BT709);
    // That takes longer than most decoders need for a picture.
    const int32_t band_count = int32_t(std::clamp(std::thread::hardware_concurrency(), 1u, 8u));
    const int32_t rows = image.GetFormat().GetChromaHeight();
    std::vector<std::future<void>> bands;
    for (int32_t i = 0; i < band_count; i++)
        bands.push_back(
            std::async([&converter, &image, first = rows * i / band_count, end = rows * (i + 1) / band_count] {
                for (int32_t row = first; row < end; row++)
                    converter.ConvertRow(image, row);
            }));
    for (const std::future<void>& band : bands)
        band.wait(); // does the work when there are no more threads
    return kVideoHealthy;
}
