#pragma once

#include "discrec/filesystems/disc_image_stream.h"

#include <cstdint>

// Writes an image of so many bytes into an open file. Failed when the file takes no more, or the stream gives less;
// errno says why, or is 0.
LTaskResult WriteImageFile(LTaskProgress& progress, DiscImageStream& image, uint64_t byte_count, int file);

// A slow stick or share may take minutes for the last part. Whoever cancels meanwhile keeps the older image, so this
// comes before the new one takes its name.
LTaskResult FlushImageFile(LTaskProgress& progress, int file);
