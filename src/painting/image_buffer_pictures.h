#pragma once

#include "foundation/threads/task_progress.h"
#include "image/buffers/image_buffer.h"
#include "platform/graphics/picture.h"

// Between pictures in memory and those for the screen.

// Takes a copy. Empty when the buffer has no pixels, or such that say nothing about colours.
platform::Picture LCreatePicture(const LImageBuffer& buffer, bool ignore_alpha = false);

// The buffer ends as BGRA32 of the picture's size.
LTaskResult LImageBufferFromPicture(LTaskProgress& progress, LImageBuffer& buffer, const platform::Picture& picture);

// One of the program's own pictures, in the size that it was drawn for. False when none has this number.
bool LoadResourceImage(LImageBuffer& buffer, int number);

// The memory of a BGRA32 buffer, to paint on.
platform::Pixels LBufferPixels(LImageBuffer& buffer);
