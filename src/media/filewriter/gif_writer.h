#pragma once

#include "image/buffers/palette.h"
#include "media/output/output_file_sink.h"
#include "video/sources/video_writer.h"

#include <vector>

// An animated GIF that plays for ever. Each picture has colours of its own.
class LGifWriter : public LVideoWriter {
public:
    LGifWriter(const std::string& path, const LVideoDescription& film);

    bool Write(LVideoFrame& frame) override;
    bool Finish() override;

private:
    // A picture waits for the next one, which tells how long it is shown.
    struct Picture {
        std::vector<uint8_t> colors; // 256 times red, green, blue
        std::vector<uint8_t> pixels; // compressed
    };

    bool Encode(const LImageBuffer& image);
    bool WritePicture(int64_t end);
    bool WriteBytes(const std::vector<uint8_t>& bytes);

    OutputFileSink m_sink;
    Picture m_picture;
    bool m_has_begun = false;
};
