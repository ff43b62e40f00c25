#pragma once

#include <algorithm>
#include <cstdint>

struct LImageCompression {
    enum class Mode { UseQuality, Best };

    int GetQuality() const { return mode == Mode::Best ? 100 : std::clamp(quality, 0, 100); }

    Mode mode = Mode::UseQuality;
    int quality = 90;
};

enum class BmpMode { Colors16, Colors24, Colors32 };

// "P1" to "P6": the first three are text.
enum class PnmKind { TextBitmap, TextGreymap, TextPixmap, Bitmap, Greymap, Pixmap };

// What an image file can be saved with. Each format reads what concerns it.
struct ImageSaveOptions {
    uint32_t icoSizes = 0x111; // a bit for each size and depth that an icon can have, see ico_encoder.cpp
    int jpegQuality = 100;     // 0 to 100; below 0 it is the usual one
    BmpMode bmpMode = BmpMode::Colors32;
    uint32_t bmpBackground = 0xFFFFFF; // 0xRRGGBB, under what is transparent when 16 or 24 bits hold no alpha
    PnmKind pnmKind = PnmKind::Pixmap;
    int pnmThreshold = 32;         // the grey from which a bitmap is white
    LImageCompression compression; // HEIF
};
