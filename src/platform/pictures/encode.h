#pragma once

#include "platform/pictures/streams.h"

#include <functional>

// Writes pictures with the libraries that know their formats.
namespace platform {

struct PictureToEncode {
    int32_t width = 0;
    int32_t height = 0;
    bool hasAlpha = false;
    uint32_t dotsPerMetre = 0;                    // 0 when unknown
    std::function<const uint8_t*(int32_t y)> row; // in BGRA with straight alpha; asked for from top to bottom
};

// All answer whether every byte has been written. Quality goes from 0 to 100.
bool encodeJpeg(PictureSink& sink, const PictureToEncode& picture, int quality); // without alpha; -1 is usual
bool encodePng(PictureSink& sink, const PictureToEncode& picture);
bool encodeTiff(PictureSink& sink, const PictureToEncode& picture);
bool encodeHeif(PictureSink& sink, const PictureToEncode& picture, int quality);

} // namespace platform
