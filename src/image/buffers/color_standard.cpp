/*
 * Rewrites the samples of a planar YUV picture so that its colours survive a change of standard. A
 * matrix is worked out once in fixed point, then applied to one chroma row at a time. Each chroma
 * row yields its new samples and a row of brightness offsets, which are then added to the luma
 * rows that share it. Only a change between the two sets of brightness shares touches samples;
 * otherwise they are copied or left.
 */
#include "image/buffers/color_standard.h"

#include "image/buffers/packed_pixels.h"
#include "image/buffers/vectorised.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr int kShift = 12;

// What the new samples take of the old chroma, in fractions of 2^12. Brightness itself stays.
struct Change {
    int cb_to_y, cr_to_y;
    int cb_to_cb, cr_to_cb;
    int cb_to_cr, cr_to_cr;
};

// The shares of red and blue in the brightness.
struct Standard {
    double red, blue;
    double Green() const { return 1 - red - blue; }
};
constexpr Standard kBT601 = {0.299, 0.114};
constexpr Standard kBT709 = {0.2126, 0.0722};

Change MakeChange(const Standard& from, const Standard& to, bool full_range)
{
    // Red and blue beyond the old brightness, for one unit of chroma, and what that changes in the new brightness.
    const double red = 2 * (1 - from.red);
    const double blue = 2 * (1 - from.blue);
    // Green makes up for red and blue in the old brightness, hence the negative term. From BT.601
    // to BT.709, blue is 1.772 and this comes to about -0.118: the same colour has less brightness
    // in the new standard.
    const double cb_to_y = to.blue * blue - to.Green() * from.blue * blue / from.Green();
    const double cr_to_y = to.red * red - to.Green() * from.red * red / from.Green();
    // Outside full range, luma spans 219 steps and chroma 224, so an offset taken from chroma must
    // shrink to luma steps. Chroma to chroma needs no such factor.
    const double luma_range = full_range ? 1 : 219.0 / 224;
    const auto fixed = [](double value) { return int(std::lround(value * (1 << kShift))); };
    return {fixed(cb_to_y * luma_range), fixed(cr_to_y * luma_range), fixed((blue - cb_to_y) / (2 * (1 - to.blue))),
        fixed(-cr_to_y / (2 * (1 - to.blue))), fixed(-cb_to_y / (2 * (1 - to.red))),
        fixed((red - cr_to_y) / (2 * (1 - to.red)))};
}

// Rows may be converted in place: no sample depends on another one's new value. Each chroma sample gives the offset for
// two neighbours.
L_VECTORISED
void ConvertChroma(const Change& change, const uint8_t* cb, const uint8_t* cr, uint8_t* new_cb, uint8_t* new_cr,
    int16_t* luma_offsets, int count)
{
    // Half a unit, added before the shift, rounds to the nearest value.
    constexpr int half = 1 << (kShift - 1);
    const auto narrow = [](int value) { return uint8_t(std::clamp(((value + half) >> kShift) + 128, 0, 255)); };
#pragma GCC ivdep
    for (int i = 0; i < count; ++i) {
        const int b = cb[i] - 128;
        const int r = cr[i] - 128;
        const uint16_t offset = (change.cb_to_y * b + change.cr_to_y * r + half) >> kShift;
        // The factor puts the same 16 bits into both halves, so one store fills two neighbouring
        // offsets. A negative offset keeps its bit pattern: -12 is 0xFFF4, stored as 0xFFF4FFF4
        // and read back as -12 twice.
        LStore(reinterpret_cast<uint8_t*>(luma_offsets + 2 * i), offset * 0x10001u);
        new_cb[i] = narrow(change.cb_to_cb * b + change.cr_to_cb * r);
        new_cr[i] = narrow(change.cb_to_cr * b + change.cr_to_cr * r);
    }
}

L_VECTORISED
void ShiftLuma(const uint8_t* from, const int16_t* offsets, uint8_t* to, int count)
{
#pragma GCC ivdep
    for (int i = 0; i < count; ++i)
        to[i] = std::clamp(from[i] + offsets[i], 0, 255);
}

void ConvertPlanes(const Change& change, LImageBuffer& to, const LImageBuffer& from)
{
    const int width = from.GetWidth();
    const int chroma_width = from.GetFormat().GetChromaWidth();
    std::vector<int16_t> luma_offsets(2 * size_t(chroma_width));
    for (int row = 0; row < from.GetFormat().GetChromaHeight(); ++row) {
        // This must come before the luma rows, which need the offsets, and takes them from the old
        // chroma, which is overwritten here when both pictures are one.
        ConvertChroma(change, from.GetRow(row, 1), from.GetRow(row, 2), to.GetRow(row, 1), to.GetRow(row, 2),
            luma_offsets.data(), chroma_width);
        // With an odd height the last chroma row has a single luma row, and the limit stops before
        // a second.
        for (int y = 2 * row; y < std::min(2 * row + 2, from.GetHeight()); ++y)
            ShiftLuma(from.GetRow(y), luma_offsets.data(), to.GetRow(y), width);
    }
}

} // namespace

bool LConvertColorStandard(LImageBuffer& destination, const LImageBuffer& source, LColorStandard standard)
{
    const LPixelFormat pixels = source.GetPixelFormat();
    if (!source.IsValid() || (pixels != LPixelFormat::YUV420 && pixels != LPixelFormat::YUV420Full))
        return false;
    LImageFormat format = source.GetFormat();
    format.colors = standard;
    const bool from_hd = source.GetFormat().HasHDColors();
    const bool to_hd = format.HasHDColors();
    // A separate destination is always created anew, in the source's format but with the new
    // standard. In place, the memory and strides stay as they are.
    if (&destination != &source) {
        format.UpdateStrides();
        if (!destination.Create(format))
            return false;
        if (from_hd == to_hd)
            return destination.CopyPixels(source);
    }
    if (from_hd != to_hd) {
        const Change change =
            MakeChange(from_hd ? kBT709 : kBT601, to_hd ? kBT709 : kBT601, pixels == LPixelFormat::YUV420Full);
        ConvertPlanes(change, destination, source);
    }
    // In place, this is what records the standard, even when no sample had to change.
    destination.SetColors(standard);
    return true;
}
