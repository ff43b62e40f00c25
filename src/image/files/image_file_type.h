#pragma once

#include <string>
#include <string_view>
#include <vector>

enum class ImageFileType {
    Unknown,
    BMP,
    CameraRaw,
    HEIF,
    ICO,
    JPEG,
    PCX,
    PNG,
    PNM, // one format with four extensions: the file says which variant it is
    PSD,
    RAS,
    SVG,
    TGA,
    TIFF,
    WBMP,
};

ImageFileType ImageFileTypeFromPath(std::string_view path); // by the extension, in capitals or not

// By the first bytes of the file, because many a file has the name of another format. The name decides about the rest.
constexpr size_t kImageFileStart = 12;
ImageFileType ImageFileTypeFromContent(std::string_view start, ImageFileType named);

bool CanLoadImageType(ImageFileType type);
bool CanSaveImageType(ImageFileType type);

// The patterns of all files that can be loaded, "*.bmp;*.dng;...", as file panels want them.
std::string LoadableImagePatterns();
