/*
 * Encodes the picture as PNG into memory, turns that into Base64 and writes an SVG text around it,
 * in one piece. PNG, Base64 and the finished text are all in memory at the end.
 */
#include "foundation/texts/base64.h"
#include "foundation/texts/format.h"
#include "image/files/encoders.h"
#include "image/files/streams.h"

using enum LTaskResult;

// A drawing that holds nothing but the picture, as PNG.
LTaskResult EncodeSvg(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    // The PNG encoder gets a progress of its own, so the caller's stays where it is until the PNG
    // is complete and then jumps to 0.8. A cancellation is noticed only there.
    LNullTaskProgress png_progress;
    LMemoryStream png;
    LMemoryWriter png_output(png);
    if (EncodePng(png_progress, {request.image, request.options, png_output}) != Done)
        return Failed;
    progress.SetProgress(0.8);
    if (progress.IsCancelled())
        return Cancelled;

    // Width and height stand here twice, for the drawing and for the image in it, so the arguments
    // below repeat them in this order.
    constexpr std::string_view format = "<svg\r\n"
                                        " xmlns=\"http://www.w3.org/2000/svg\"\r\n"
                                        " xmlns:xlink=\"http://www.w3.org/1999/xlink\"\r\n"
                                        " version=\"1.1\"\r\n"
                                        " width=\"%d\"\r\n"
                                        " height=\"%d\">\r\n"
                                        " <g>\r\n"
                                        "    <image x=\"0\" y=\"0\" width=\"%d\" height=\"%d\"\r\n"
                                        "       xlink:href=\"data:image/png;base64,%s\"/>\r\n"
                                        " </g>\r\n"
                                        "</svg>\r\n";
    const int32_t width = request.image.GetWidth();
    const int32_t height = request.image.GetHeight();
    const std::string data = LBase64Encode(std::as_bytes(png.Bytes()), LBase64Lines::Unbroken);
    const std::string text = LFormat(format, width, height, width, height, data);
    return request.output.write(text.data(), text.size()) ? Done : Failed;
}
