#pragma once

#include "image/buffers/image_buffer.h"
#include "image/buffers/row_converters.h"

#include <vector>

// The rows of a picture in the pixel format that an encoder wants, whatever the picture has.
class ImageRows {
public:
    ImageRows(const LImageBuffer& image, LPixelFormat wanted);

    bool IsValid() const { return m_image != nullptr; }

    // Valid until the next call.
    const uint8_t* Row(int32_t y);

private:
    const LImageBuffer* m_image = nullptr; // null when nothing leads to the wanted format
    LImageBuffer m_converted;              // of a picture that can only be converted as a whole
    LRowConverter m_convert = nullptr;
    std::vector<uint8_t> m_row;
};
