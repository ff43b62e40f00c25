/*
 * Declares the decoders between which decodePicture() chooses; they share one signature, and each
 * reports through the receiver and its PictureResult.
 */
#pragma once

#include "platform/pictures/decode.h"

// One function for each library.
namespace platform {

PictureResult decodeJpeg(PictureSource& source, PictureReceiver& receiver);
PictureResult decodePng(PictureSource& source, PictureReceiver& receiver);
PictureResult decodeTiff(PictureSource& source, PictureReceiver& receiver);
PictureResult decodeHeif(PictureSource& source, PictureReceiver& receiver);

} // namespace platform
