#pragma once

#include <algorithm>
#include <cstdint>

struct LImageCompression {
    enum class Mode { UseQuality, Best };

    int GetQuality() const { return mode == Mode::Best ? 100 : std::clamp(quality, 0, 100); }

    Mode mode = Mode::UseQuality;
    int quality = 90;
};

// What an image file can be saved with. Each format reads what concerns it.
struct ImageSaveOptions {
    int jpegQuality = 100;         // 0 to 100
    LImageCompression compression; // HEIF
};
