#pragma once

#include "media/output/output_file_sink.h"
#include "video/sources/video_writer.h"

#include <deque>
#include <future>
#include <vector>

// An animated GIF that plays for ever. Each picture has colours of its own.
class LGifWriter : public LVideoWriter {
public:
    LGifWriter(const std::string& path, const LVideoDescription& film);

    bool Write(LVideoFrame& frame) override;
    bool Finish() override;

private:
    struct Picture {
        std::vector<uint8_t> colors; // 256 times red, green, blue
        std::vector<uint8_t> pixels; // compressed; none when there was no memory
    };
    // Several are encoded at the same time. Each waits for the next one, too, which tells how long it is shown.
    struct WaitingPicture {
        int64_t time;
        std::future<Picture> picture;
    };

    static Picture Encode(const LImageBuffer& image);
    bool WriteFirst(int64_t end);
    bool WriteBytes(const std::vector<uint8_t>& bytes);

    OutputFileSink m_sink;
    std::deque<WaitingPicture> m_pictures;
    bool m_has_begun = false;
};
