/*
 * Converts a picture into the pixel format of another of the same size. A table gives the direct
 * converter for a pair of formats, and pairs without one take two steps through a BGRA32 picture.
 * Converters between packed and YUV formats work row by row in BGRA32, with a reader and a writer
 * that use a spare row only when the packed picture has another format. The YUYV converters share
 * a set of sample rows that hides the pairing and odd widths.
 */
#include "image/buffers/image_buffer.h"
#include "image/buffers/row_converters.h"
#include "image/buffers/ycbcr_rows.h"

#include <algorithm>
#include <vector>

using enum LPixelFormat;

namespace {

// Fills the destination, which has memory, the size of the source and the format that the converter is for.
using LImageConverter = bool (*)(LImageBuffer& to, const LImageBuffer& from);

bool Copy(LImageBuffer& to, const LImageBuffer& from)
{
    return to.CopyPixels(from);
}

bool PackedToPacked(LImageBuffer& to, const LImageBuffer& from)
{
    // One lookup serves all rows, as the formats don't change within a picture.
    const LRowConverter convert = LGetRowConverter(from.GetPixelFormat(), to.GetPixelFormat());
    for (int y = 0; y < to.GetHeight(); ++y)
        convert(to.GetRow(y), from.GetRow(y), to.GetWidth());
    return true;
}

// Where nothing is said, large pictures follow the standard of high definition if the other side is BGRA32.
const LYCbCrMatrix& ChooseMatrix(const LImageBuffer& planar, const LImageBuffer& packed)
{
    const LImageFormat& format = planar.GetFormat();
    const bool full_range = planar.GetPixelFormat() == YUV420Full;
    // A large picture with colours left at BySize thus uses BT.601 against RGB565 but BT.709
    // against BGRA32. The same choice serves both directions, so that a round trip uses one
    // matrix.
    if (format.HasHDColors() && (packed.GetPixelFormat() == BGRA32 || format.colors != LColorStandard::BySize))
        return full_range ? kBT709Full : kBT709Studio;
    return full_range ? kBT601Full : kBT601Studio;
}

// Gives the rows of a packed picture in BGRA32.
class BGRAReader {
public:
    explicit BGRAReader(const LImageBuffer& picture)
        : m_picture(picture), m_convert(LGetRowConverter(picture.GetPixelFormat(), BGRA32))
    {
        // An empty spare row is the sign for Get that the picture's own rows will do.
        if (picture.GetPixelFormat() != BGRA32)
            m_converted.resize(4 * size_t(picture.GetWidth()));
    }

    const uint8_t* Get(int y) // until the next is asked for
    {
        const uint8_t* row = m_picture.GetRow(y);
        if (m_converted.empty())
            return row;
        m_convert(m_converted.data(), row, m_picture.GetWidth());
        return m_converted.data();
    }

private:
    const LImageBuffer& m_picture;
    LRowConverter m_convert;
    std::vector<uint8_t> m_converted;
};

bool PackedToYUV420(LImageBuffer& to, const LImageBuffer& from)
{
    const LYCbCrMatrix& matrix = ChooseMatrix(to, from);
    const int width = to.GetWidth();
    // Chroma needs two rows at once. A single reader would overwrite its spare row with the second
    // while the first is still in use.
    BGRAReader top_rows(from);
    BGRAReader bottom_rows(from);
    for (int y = 0; y < to.GetHeight(); y += 2) {
        const uint8_t* top = top_rows.Get(y);
        // With an odd height the last row has no partner and stands in for it: in a picture 5 rows
        // high, row 4 is passed as both top and bottom.
        const uint8_t* bottom = top;
        LBGRAToLuma(matrix, top, to.GetRow(y), width);
        if (y + 1 < to.GetHeight()) {
            bottom = bottom_rows.Get(y + 1);
            LBGRAToLuma(matrix, bottom, to.GetRow(y + 1), width);
        }
        LBGRAToChroma(matrix, top, bottom, to.GetRow(y / 2, 1), to.GetRow(y / 2, 2), width);
    }
    return true;
}

// Writes BGRA32 rows into a packed picture.
class BGRAWriter {
public:
    explicit BGRAWriter(LImageBuffer& picture)
        : m_picture(picture), m_convert(LGetRowConverter(BGRA32, picture.GetPixelFormat()))
    {
        if (picture.GetPixelFormat() != BGRA32)
            m_row.resize(4 * size_t(picture.GetWidth()));
    }

    // Each row takes a Begin, the writing of the whole row, then an End with the same y. For
    // BGRA32 Begin gives the picture's own row and End has nothing to do; for other formats
    // nothing reaches the picture before End.
    uint8_t* Begin(int y) { return m_row.empty() ? m_picture.GetRow(y) : m_row.data(); }
    void End(int y)
    {
        if (!m_row.empty())
            m_convert(m_picture.GetRow(y), m_row.data(), m_picture.GetWidth());
    }

private:
    LImageBuffer& m_picture;
    LRowConverter m_convert;
    std::vector<uint8_t> m_row;
};

bool YUV420ToPacked(LImageBuffer& to, const LImageBuffer& from)
{
    const LYCbCrMatrix& matrix = ChooseMatrix(from, to);
    const int width = to.GetWidth();
    std::vector<uint8_t> cb(width);
    std::vector<uint8_t> cr(width);
    BGRAWriter rows(to);
    for (int y = 0; y < to.GetHeight(); ++y) {
        // Two luma rows share a chroma row, so odd rows reuse what the even row before them
        // widened to one sample a pixel.
        if (y % 2 == 0) {
            LDoubleSamples(from.GetRow(y / 2, 1), cb.data(), width);
            LDoubleSamples(from.GetRow(y / 2, 2), cr.data(), width);
        }
        LYCbCrToBGRA(matrix, from.GetRow(y), cb.data(), cr.data(), rows.Begin(y), width);
        rows.End(y);
    }
    return true;
}

// The samples of a YUYV row. A last single pixel has a pair of its own, with its luma twice.
struct YUYVSamples {
    // Sizes are rounded up to whole pairs: a width of 5 gives 6 luma samples and 3 each of Cb and
    // Cr. The other sizes are taken from y, so y must stay declared first.
    explicit YUYVSamples(int width) : y(width + width % 2), chroma(y.size()), cb(y.size() / 2), cr(y.size() / 2) {}

    void ReadRow(const LImageBuffer& picture, int row)
    {
        // The row is split twice: first into luma and mixed chroma, then the chroma into Cb and
        // Cr. The count comes from the row's size in bytes, which for an odd width may leave out
        // the second half of the last pair.
        const size_t count = picture.GetFormat().GetRowSize(0) / 2;
        LSplitPairs(picture.GetRow(row), y.data(), chroma.data(), count);
        LSplitPairs(chroma.data(), cb.data(), cr.data(), cb.size());
        // At width 5 with a row of 10 bytes, count is 5 but y has 6 places. The last pair then has
        // its Cb but no Cr, so its colour can't be known.
        if (count < y.size()) { // the last pixel's chroma is cut off: black
            y[count - 1] = 16;
            cb.back() = cr.back() = 128;
        }
    }

    void WriteRow(LImageBuffer& picture, int row)
    {
        if (picture.GetWidth() % 2 == 1)
            y.back() = y[y.size() - 2];
        LJoinPairs(cb.data(), cr.data(), chroma.data(), cb.size());
        // The row's size limits what is written, so a last pair that doesn't fit whole is cut
        // instead of running past the row.
        LJoinPairs(y.data(), chroma.data(), picture.GetRow(row), picture.GetFormat().GetRowSize(0) / 2);
    }

    std::vector<uint8_t> y, chroma, cb, cr;
};

bool PackedToYUYV(LImageBuffer& to, const LImageBuffer& from)
{
    const int width = to.GetWidth();
    BGRAReader rows(from);
    YUYVSamples samples(width);
    for (int y = 0; y < to.GetHeight(); ++y) {
        const uint8_t* row = rows.Get(y);
        LBGRAToLuma(kBT601Studio, row, samples.y.data(), width);
        // The same row goes in as top and bottom because YUYV has chroma for every row, so none
        // may be mixed in from a neighbour.
        LBGRAToChroma(kBT601Studio, row, row, samples.cb.data(), samples.cr.data(), width);
        samples.WriteRow(to, y);
    }
    return true;
}

bool YUYVToPacked(LImageBuffer& to, const LImageBuffer& from)
{
    const int width = to.GetWidth();
    YUYVSamples samples(width);
    std::vector<uint8_t> cb(width);
    std::vector<uint8_t> cr(width);
    BGRAWriter rows(to);
    for (int y = 0; y < to.GetHeight(); ++y) {
        samples.ReadRow(from, y);
        LDoubleSamples(samples.cb.data(), cb.data(), width);
        LDoubleSamples(samples.cr.data(), cr.data(), width);
        LYCbCrToBGRA(kBT601Studio, samples.y.data(), cb.data(), cr.data(), rows.Begin(y), width);
        rows.End(y);
    }
    return true;
}

// Samples are only rearranged here, without a matrix or a change of range. That is why the table
// has this for YUV420 alone, while YUV420Full goes through BGRA32. Each chroma row is used for two
// rows of the result.
bool YUV420ToYUYV(LImageBuffer& to, const LImageBuffer& from)
{
    YUYVSamples samples(to.GetWidth());
    for (int y = 0; y < to.GetHeight(); ++y) {
        std::copy_n(from.GetRow(y), to.GetWidth(), samples.y.data());
        std::copy_n(from.GetRow(y / 2, 1), samples.cb.size(), samples.cb.data());
        std::copy_n(from.GetRow(y / 2, 2), samples.cr.size(), samples.cr.data());
        samples.WriteRow(to, y);
    }
    return true;
}

// The chroma of every second row is dropped.
bool YUYVToYUV420(LImageBuffer& to, const LImageBuffer& from)
{
    YUYVSamples samples(to.GetWidth());
    for (int y = 0; y < to.GetHeight(); ++y) {
        samples.ReadRow(from, y);
        std::copy_n(samples.y.data(), to.GetWidth(), to.GetRow(y));
        if (y % 2 == 0) {
            std::copy(samples.cb.begin(), samples.cb.end(), to.GetRow(y / 2, 1));
            std::copy(samples.cr.begin(), samples.cr.end(), to.GetRow(y / 2, 2));
        }
    }
    return true;
}

bool ChangeRange(LImageBuffer& to, const LImageBuffer& from)
{
    // The table uses this only between YUV420 and YUV420Full, so the destination alone tells the
    // direction.
    const bool to_full = to.GetPixelFormat() == YUV420Full;
    const LRangeChange luma = to_full ? LRangeChange{1192, -18560, 0} : LRangeChange{879, 16896, 0};
    const LRangeChange chroma = to_full ? LRangeChange{1161, -17024, 0} : LRangeChange{903, 16000, 16};
    const LImageFormat& format = to.GetFormat();
    for (int plane = 0; plane < 3; ++plane) {
        // Both formats have the same planes, so the destination's row sizes and heights serve for
        // the source as well.
        for (int y = 0; y < format.GetPlaneHeight(plane); ++y)
            LChangeRange(
                plane == 0 ? luma : chroma, from.GetRow(y, plane), to.GetRow(y, plane), format.GetRowSize(plane));
    }
    return true;
}

bool NV12ToYUV420(LImageBuffer& to, const LImageBuffer& from)
{
    for (int y = 0; y < to.GetHeight(); ++y)
        std::copy_n(from.GetRow(y), to.GetWidth(), to.GetRow(y));
    // NV12 keeps Cb and Cr as pairs in one plane; they are taken apart into planes 1 and 2.
    for (int y = 0; y < to.GetFormat().GetChromaHeight(); ++y)
        LSplitPairs(from.GetRow(y, 1), to.GetRow(y, 1), to.GetRow(y, 2), to.GetFormat().GetChromaWidth());
    return true;
}

constexpr LImageConverter Pack = PackedToPacked;
constexpr LImageConverter ToYUYV = PackedToYUYV;
constexpr LImageConverter To420 = PackedToYUV420;
constexpr LImageConverter YUYVTo = YUYVToPacked;
constexpr LImageConverter From420 = YUV420ToPacked;

// From each format (rows) to each (columns). Pairs without a converter go through BGRA32 where that has both.
constexpr LImageConverter kConverters[14][14] = {
    // BGRA32 BGR24 RGB565 ARGB1555 RGB555 RGBA32 RGB24 YUYV YUV420 YUV420Full NV12 Bits24 Bits4 Index8
    {Copy, Pack, Pack, Pack, Pack, Pack, Pack, ToYUYV, To420, To420},                       // BGRA32
    {Pack, Copy, Pack, Pack, Pack, Pack, Pack, ToYUYV, To420, To420},                       // BGR24
    {Pack, Pack, Copy, Pack, Pack, Pack, Pack, ToYUYV, To420, To420},                       // RGB565
    {Pack, Pack, Pack, Copy, Pack, Pack, Pack, ToYUYV, To420, To420},                       // ARGB1555
    {Pack, Pack, Pack, Pack, Copy, Pack, Pack, ToYUYV, To420, To420},                       // RGB555
    {Pack, Pack, Pack, Pack, Pack, Copy, Pack, ToYUYV, To420, To420},                       // RGBA32
    {Pack, Pack, Pack, Pack, Pack, Pack, Copy, ToYUYV, To420, To420},                       // RGB24
    {YUYVTo, YUYVTo, YUYVTo, YUYVTo, YUYVTo, {}, {}, Copy, YUYVToYUV420},                   // YUYV
    {From420, From420, From420, From420, From420, {}, {}, YUV420ToYUYV, Copy, ChangeRange}, // YUV420
    {From420, From420, From420, From420, From420, {}, {}, {}, ChangeRange, Copy},           // YUV420Full
    {{}, {}, {}, {}, {}, {}, {}, {}, NV12ToYUV420, {}, Copy},                               // NV12
    {{}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, Copy},                                     // Bits24
    {{}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, Copy},                                 // Bits4
    {{}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, Copy},                             // Index8
};

// Null when there is no direct converter, which includes the places left out at the ends of the
// table's rows. The format's value is the index, so the order of LPixelFormat and that of the rows
// and columns must change together.
LImageConverter FindConverter(LPixelFormat from, LPixelFormat to)
{
    return kConverters[int(from)][int(to)];
}

} // namespace

bool LImageBuffer::ConvertFrom(const LImageBuffer& source)
{
    if (!source.IsValid())
        return false;
    // A destination without memory gets it here for the format and size it already has; the
    // source's size is not taken over. A false returned further down can therefore leave a newly
    // created picture behind.
    if (!IsValid()) {
        if (!Create())
            return false;
        if (GetPixelFormat() == RGB555)
            FillBlack(); // conversions leave bit 15 as it is
    }
    if (!m_format.IsSameSize(source.m_format))
        return false;
    if (const LImageConverter convert = FindConverter(source.GetPixelFormat(), GetPixelFormat()))
        return convert(*this, source);

    // YUYV to RGBA32, for example, goes from YUYV to BGRA32 and then to RGBA32. NV12 to BGR24
    // fails, because NV12 has no converter to BGRA32.
    const LImageConverter first = FindConverter(source.GetPixelFormat(), BGRA32);
    const LImageConverter second = FindConverter(BGRA32, GetPixelFormat());
    if (!first || !second)
        return false;
    LImageBuffer between({BGRA32, GetWidth(), GetHeight()});
    // The order matters: the second step reads what the first has written, and is skipped if the
    // first fails.
    return between.IsValid() && first(between, source) && second(*this, between);
}
