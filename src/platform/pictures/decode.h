#pragma once

#include "platform/pictures/streams.h"

// Reads pictures with the libraries that know their formats.
namespace platform {

// What a file tells about its picture before the pixels come.
struct PictureFacts {
    int32_t width = 0; // as it is stored: not yet turned upright
    int32_t height = 0;
    int bitsPerPixel = 0;    // in the file
    double xDotsPerInch = 0; // 0 when unknown
    double yDotsPerInch = 0;
    int orientation = 1;        // as Exif counts them: 1 is upright, 2 to 8 have to be mirrored or turned
    uint64_t workingMemory = 0; // bytes that decoding takes beside the picture itself
};

class PictureReceiver {
public:
    virtual ~PictureReceiver() = default;

    // Where the pixels go: BGRA with straight alpha, the rows without gaps. Null refuses the picture. Comes again when
    // the picture turns out to have another size.
    virtual uint8_t* begin(const PictureFacts& facts) = 0;
    virtual bool goOn(double fraction) = 0; // false when the person has cancelled
};

enum class PictureResult { done, cancelled, failed };

PictureResult decodeHeif(PictureSource& source, PictureReceiver& receiver);
PictureResult decodeJpeg(PictureSource& source, PictureReceiver& receiver);
PictureResult decodePng(PictureSource& source, PictureReceiver& receiver);
PictureResult decodeTiff(PictureSource& source, PictureReceiver& receiver);
PictureResult decodeCameraRaw(PictureSource& source, PictureReceiver& receiver); // what has not been developed yet

} // namespace platform
