#pragma once

#include "foundation/threads/task_progress.h"
#include "image/buffers/image_buffer.h"
#include "image/files/file_reader.h"
#include "platform/pictures/streams.h"

#include <string>

// One function for each format that can be read. They show no messages.

struct ImageDecodeRequest {
    platform::PictureSource& source;
    LImageBuffer& destination; // ends as BGR24 or BGRA32
    int bitsPerPixel = 0;      // of the file; above 0 when it has been read
    std::string reason = "it is damaged, or no picture that can be read"; // when it has not
};

LTaskResult DecodeBmp(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeCameraRaw(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeHeif(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeIco(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeJpeg(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodePcx(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodePng(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodePnm(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodePsd(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeRas(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeTga(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeTiff(LTaskProgress& progress, ImageDecodeRequest& request);
LTaskResult DecodeWbmp(LTaskProgress& progress, ImageDecodeRequest& request);

// Makes the picture that a header describes. Decoding takes working_memory beside it.
bool CreateDestination(ImageDecodeRequest& request, const LImageFormat& format, uint64_t working_memory = 0);

// The same, unless the rest of the file is far too short for such a picture.
bool CreateDestination(ImageDecodeRequest& request, const ImageFileReader& file, const LImageFormat& format);

// Many programs leave the fourth byte of a pixel empty, where others write alpha.
void MakeOpaqueWhenInvisible(LImageBuffer& image);

// Tells how far a decoder is, and asks whether to go on, at each further hundredth of the picture.
class DecodeProgress {
public:
    explicit DecodeProgress(LTaskProgress& progress) : m_progress(progress) {}

    bool Begin() // false when cancelled
    {
        m_progress.SetProgress(0);
        return !m_progress.IsCancelled();
    }
    bool Advance(double fraction)
    {
        if (fraction < m_reported + 0.01)
            return true;
        if (m_progress.IsCancelled())
            return false;
        m_reported = fraction;
        m_progress.SetProgress(fraction);
        return true;
    }

private:
    LTaskProgress& m_progress;
    double m_reported = 0;
};
