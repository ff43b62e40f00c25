#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "platform/pictures/encode.h"

namespace {

template<class Encoder>
LTaskResult Encode(const LImageBuffer& image, const Encoder& encode)
{
    ImageRows rows(image, LPixelFormat::BGRA32);
    if (!rows.IsValid())
        return LTaskResult::Failed;
    platform::PictureToEncode picture;
    picture.width = image.GetWidth();
    picture.height = image.GetHeight();
    picture.hasAlpha = LHasAlpha(image.GetPixelFormat());
    picture.dotsPerMetre = image.GetFormat().xResolution;
    picture.row = [&rows](int32_t y) { return rows.Row(y); };
    return encode(picture) ? LTaskResult::Done : LTaskResult::Failed;
}

} // namespace

LTaskResult EncodeHeif(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding HEIF", 0);
    return Encode(request.image, [&request](const platform::PictureToEncode& picture) {
        return platform::encodeHeif(request.output, picture, request.options.compression.GetQuality());
    });
}

LTaskResult EncodeJpeg(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding JPEG image", 0);
    return Encode(request.image, [&request](const platform::PictureToEncode& picture) {
        return platform::encodeJpeg(request.output, picture, request.options.jpegQuality);
    });
}

LTaskResult EncodePng(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding PNG image", 0);
    return Encode(request.image,
        [&request](const platform::PictureToEncode& picture) { return platform::encodePng(request.output, picture); });
}

LTaskResult EncodeTiff(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding TIFF image", 0);
    return Encode(request.image,
        [&request](const platform::PictureToEncode& picture) { return platform::encodeTiff(request.output, picture); });
}
