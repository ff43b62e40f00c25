#include "foundation/threads/thread.h"
#include "foundation/threads/threaded_task.h"
#include "image/buffers/flip.h"
#include "image/buffers/rotate_crop.h"
#include "image/files/decoders.h"
#include "platform/pictures/decode.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// What has to be done to a picture after its orientation in Exif: first turned clockwise, then mirrored.
struct Turn {
    int angle;
    LImageFlipMode mirror;

    bool LiesOnItsSide() const { return angle == 90 || angle == 270; }
};

Turn TurnOfOrientation(int orientation)
{
    constexpr Turn turns[] = {
        {0, LImageFlipMode::None},
        {0, LImageFlipMode::LeftToRight},
        {0, LImageFlipMode::Both},
        {0, LImageFlipMode::TopToBottom},
        {90, LImageFlipMode::LeftToRight},
        {90, LImageFlipMode::None},
        {270, LImageFlipMode::LeftToRight},
        {270, LImageFlipMode::None},
    };
    return turns[orientation - 1];
}

uint32_t DotsPerMetre(double dots_per_inch)
{
    // Whole dots per inch count; the little more forgives what a file loses that counts in metres.
    constexpr double inches_per_metre = 39.3701;
    const double whole = std::floor(std::clamp(dots_per_inch, 0.0, 1e6) + 0.01);
    return uint32_t(whole * inches_per_metre + 0.5);
}

class BufferReceiver : public platform::PictureReceiver {
public:
    BufferReceiver(LTaskProgress& progress, ImageDecodeRequest& request) : m_progress(progress), m_request(request) {}

    uint8_t* begin(const platform::PictureFacts& facts) override
    {
        m_facts = facts;
        LImageFormat format(LPixelFormat::BGRA32, facts.width, facts.height);
        format.xResolution = DotsPerMetre(facts.xDotsPerInch);
        format.yResolution = DotsPerMetre(facts.yDotsPerInch);
        const uint64_t turned = TurnOfOrientation(facts.orientation).LiesOnItsSide() ? format.GetByteSize() : 0;
        return CreateDestination(m_request, format, turned + facts.workingMemory) ? m_request.destination.GetData()
                                                                                  : nullptr;
    }

    bool goOn(double fraction) override { return m_progress.Advance(fraction); }

    const platform::PictureFacts& Facts() const { return m_facts; }

private:
    DecodeProgress m_progress;
    ImageDecodeRequest& m_request;
    platform::PictureFacts m_facts;
};

LTaskResult TurnUpright(LImageBuffer& buffer, int orientation)
{
    const Turn turn = TurnOfOrientation(orientation);
    if (turn.LiesOnItsSide()) {
        LImageFormat format = buffer.GetFormat();
        std::swap(format.width, format.height);
        std::swap(format.xResolution, format.yResolution);
        format.UpdateStrides();
        LImageBuffer turned(format);
        const LImageRotateCrop rotation{turn.angle, {0, 0, format.width, format.height}};
        if (!turned.IsValid() || rotation.Apply(turned, buffer) != LTaskResult::Done)
            return LTaskResult::Failed;
        buffer.MoveFrom(turned);
    }
    return turn.mirror == LImageFlipMode::None ? LTaskResult::Done : LImageFlip(turn.mirror, buffer);
}

using Library = platform::PictureResult (*)(platform::PictureSource&, platform::PictureReceiver&);

LTaskResult Decode(LTaskProgress& progress, ImageDecodeRequest& request, Library library)
{
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    BufferReceiver receiver(progress, request);
    switch (library(request.source, receiver)) {
    case platform::PictureResult::cancelled:
        return LTaskResult::Cancelled;
    case platform::PictureResult::failed:
        return LTaskResult::Failed;
    case platform::PictureResult::done:
        break;
    }
    request.bitsPerPixel = receiver.Facts().bitsPerPixel;
    return TurnUpright(request.destination, receiver.Facts().orientation);
}

// For libraries that take seconds, in which the windows have to stay alive.
LTaskResult DecodeThreaded(LTaskProgress& progress, ImageDecodeRequest& request, Library library)
{
    const auto decode = [&](LTaskProgress& worker) { return Decode(worker, request, library); };
    return LIsMainThread() ? LRunThreaded(progress, decode) : decode(progress);
}

} // namespace

LTaskResult DecodeHeif(LTaskProgress& progress, ImageDecodeRequest& request)
{
    return DecodeThreaded(progress, request, platform::decodeHeif);
}

LTaskResult DecodeJpeg(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding JPEG image", 0);
    return Decode(progress, request, platform::decodeJpeg);
}

LTaskResult DecodePng(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding PNG image", 0);
    return Decode(progress, request, platform::decodePng);
}

LTaskResult DecodeTiff(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding TIFF image", 0);
    return Decode(progress, request, platform::decodeTiff);
}

LTaskResult DecodeCameraRaw(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding RAW image", 0);
    return DecodeThreaded(progress, request, platform::decodeCameraRaw);
}
