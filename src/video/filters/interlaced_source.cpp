/*
 * Makes one interlaced picture out of two successive ones, so half as many frames come out. Even
 * rows come from the first and odd rows from the second, each blended with its neighbours in its
 * own picture. The result keeps the first frame's time and the flags of both.
 */
#include "video/filters/interlaced_source.h"

#include "image/buffers/vectorised.h"
#include "video/filters/video_filter.h"

#include <algorithm>

// Lines as thin as a row would flicker: each row takes something of its neighbours.
L_VECTORISED
static void SmoothRow(
    const uint8_t* above, const uint8_t* row, const uint8_t* below, uint8_t* __restrict to, size_t size)
{
    // A row of 200 between two of 100 gives (100 + 400 + 100 + 2) >> 2 = 150. The sum is at most
    // 1022, so the result fits a byte.
    for (size_t i = 0; i < size; ++i)
        to[i] = uint8_t((above[i] + 2 * row[i] + below[i] + 2) >> 2);
}

static bool Interlace(const LImageBuffer& first, const LImageBuffer& second, LImageBuffer& both)
{
    const LImageFormat& format = first.GetFormat();
    // Both pictures are read by the first one's planes and rows, so the sizes must agree.
    if (!second.GetFormat().IsSameSize(format) || !both.Create(format))
        return false;
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        const int32_t last = format.GetPlaneHeight(plane) - 1;
        for (int32_t y = 0; y <= last; ++y) {
            const LImageBuffer& source = y % 2 == 0 ? first : second;
            // At the top and bottom the row itself stands in for the neighbour it lacks.
            SmoothRow(source.GetRow(std::max(y - 1, 0), plane), source.GetRow(y, plane),
                source.GetRow(std::min(y + 1, last), plane), both.GetRow(y, plane), format.GetRowSize(plane));
        }
    }
    return true;
}

namespace {

class LVideoInterlaceFilter : public LVideoFilter {
public:
    explicit LVideoInterlaceFilter(const LVideoSource& upstream) : LVideoFilter(upstream)
    {
        m_description.frameRate /= 2;
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        LVideoFrame second;
        if (!ReadUpstream(progress, frame, wait_milliseconds))
            return false;
        if (!ReadUpstream(progress, second, wait_milliseconds))
            return !HasError() && !progress.IsCancelled(); // the film ends with a single one
        // A third buffer, because rows still serve as neighbours after they have been blended.
        LImageBuffer both;
        if (!Interlace(frame.GetImage(), second.GetImage(), both)) {
            m_error = kVideoFilterFailed;
            return false;
        }
        frame.GetImage().MoveFrom(both);
        frame.SetFlags(frame.GetFlags() | second.GetFlags());
        return true;
    }
};

} // namespace

LVideoSource MakeInterlacedSource(const LVideoSource& source)
{
    return source.IsValid() ? LMakeVideoSource<LVideoInterlaceFilter>(source) : source;
}
