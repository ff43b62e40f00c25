#pragma once

#include "foundation/threads/task_progress.h"
#include "image/buffers/image_buffer.h"
#include "image/files/save_options.h"
#include "platform/pictures/streams.h"

// One function for each format that can be written. They show no messages. What they leave in the output when they fail
// is worth nothing.

struct ImageEncodeRequest {
    const LImageBuffer& image;
    const ImageSaveOptions& options;
    platform::PictureSink& output;
};

LTaskResult EncodeJpeg(LTaskProgress& progress, const ImageEncodeRequest& request);
LTaskResult EncodePng(LTaskProgress& progress, const ImageEncodeRequest& request);
