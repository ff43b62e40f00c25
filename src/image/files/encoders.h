/*
 * Gives the encoders one common shape: each takes the picture and the options from an
 * ImageEncodeRequest and sends the bytes of the file to its output. The caller supplies that
 * output, so the same function serves a file on disk and a block of memory. The LTaskResult tells
 * a cancelled run from a failed one.
 */
#pragma once

#include "foundation/threads/task_progress.h"
#include "image/buffers/image_buffer.h"
#include "image/files/save_options.h"
#include "platform/pictures/streams.h"

// One function for each format that can be written. They show no messages. What they leave in the output when they fail
// is worth nothing.

struct ImageEncodeRequest {
    // The request only refers to its three parts, so picture, options and output must outlive the
    // call.
    const LImageBuffer& image;
    const ImageSaveOptions& options;
    platform::PictureSink& output;
};

LTaskResult EncodeBmp(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeHeif(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeIco(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeJpeg(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodePcx(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodePng(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodePnm(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodePsd(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeRas(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeSvg(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeTga(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeTiff(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodeWbmp(LTaskProgress& progress, const ImageEncodeRequest& request);
