#pragma once

#include "foundation/threads/task_progress.h"
#include "image/buffers/image_buffer.h"
#include "platform/pictures/streams.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

// Writes a Photoshop document: its layers, and the picture that they make together. The sizes of all layers stand
// before the first one, so each is given twice: AddLayer for all of them, then WriteNextLayer in the same order, and
// WriteComposite at the end. What comes out of turn fails.
class PsdWriter {
public:
    explicit PsdWriter(platform::PictureSink& output) : m_output(output) {}

    LTaskResult Begin(LTaskProgress& progress, const LImageBuffer& image); // any of the document's size
    LTaskResult AddLayer(
        LTaskProgress& progress, const LImageBuffer& image, std::string_view name = {}); // "Layer 0" ...
    LTaskResult WriteNextLayer(LTaskProgress& progress, const LImageBuffer& image);
    LTaskResult WriteComposite(LTaskProgress& progress, const LImageBuffer& image);

private:
    struct Layer {
        int32_t width;
        int32_t height;
        std::array<uint64_t, 4> channel_sizes; // red, green, blue and alpha
        std::string name;
    };

    bool WriteLayerInformation();

    platform::PictureSink& m_output;
    int32_t m_width = -1;
    int32_t m_height = -1;
    std::vector<Layer> m_layers;
    size_t m_written = 0; // of them
    bool m_is_complete = false;
};
