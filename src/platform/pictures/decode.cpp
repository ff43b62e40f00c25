/*
 * Chooses the decoder by the first twelve bytes of the source, goes back to the start and hands
 * source and receiver on. A beginning that fits none of the formats gives failed.
 */
#include "platform/pictures/decode.h"

#include "platform/pictures/formats.h"

#include <algorithm>
#include <string_view>

using namespace std::literals;

namespace platform {

PictureResult decodePicture(PictureSource& source, PictureReceiver& receiver)
{
    char bytes[12];
    const std::string_view start(bytes, source.read(bytes, sizeof bytes));
    source.seek(0);
    if (start.starts_with("\xFF\xD8"sv))
        return decodeJpeg(source, receiver);
    if (start.starts_with("\x89PNG"sv))
        return decodePng(source, receiver);
    // With sv the zero bytes count as part of the text, where a plain string would end.
    if (start.starts_with("II*\0"sv) || start.starts_with("MM\0*"sv) || start.starts_with("II+\0"sv) ||
        start.starts_with("MM\0+"sv))
        return decodeTiff(source, receiver);
    // The size of the first box comes before its name, hence byte 4. The minimum keeps substr()
    // from throwing when the file is shorter than that.
    if (start.substr(std::min<size_t>(4, start.size())).starts_with("ftyp"sv))
        return decodeHeif(source, receiver);
    return PictureResult::failed;
}

} // namespace platform
