#pragma once

#include "foundation/containers/memory_stream.h"
#include "image/buffers/image_buffer.h"
#include "image/files/image_file_type.h"
#include "image/files/save_options.h"

#include <functional>
#include <span>
#include <string>

// Pictures on disk. The extension of a path says what kind of file it shall be, and which files can be loaded.

constexpr uint32_t kImageFileLockTime = 3000; // milliseconds to wait for another program that writes the file

// These show nothing: for a picture that a person has chosen there is LoadImageFile, which tells why it can't be used.
// Loading answers the bits per pixel of the file, or 0; then the picture ends empty. Photos come upright.
int LoadFromFile(LImageBuffer& image, const std::string& path, uint32_t lock_time = kImageFileLockTime);
int LoadFromMemory(LImageBuffer& image, std::span<const uint8_t> data, ImageFileType type);
bool CanLoadFile(std::string_view path);

// A file that exists stays as it is until the new one is complete. The memory stays as it is when nothing can write the
// type.
bool SaveToFile(const LImageBuffer& image, const std::string& path, const ImageSaveOptions& options = {});
bool SaveToMemory(
    const LImageBuffer& image, LMemoryStream& out, ImageFileType type, const ImageSaveOptions& options = {});

// Under a progress that the person sees. Each failure shows one message, with the path and the reason.

using ImageTypeFilter = std::function<bool(ImageFileType)>; // whether a type is wanted

struct ImageLoadRequest {
    std::string path;
    LImageBuffer& destination;
    uint32_t lockTime = kImageFileLockTime;
    ImageTypeFilter filter = {};
    int bitsPerPixel = 0; // the answer
};

LTaskResult LoadImageFile(LTaskProgress& progress, ImageLoadRequest& request);

struct ImageSaveRequest {
    const LImageBuffer& image;
    std::string path;
    ImageSaveOptions options = {};
    ImageTypeFilter filter = {};
};

LTaskResult SaveImageFile(LTaskProgress& progress, const ImageSaveRequest& request);
