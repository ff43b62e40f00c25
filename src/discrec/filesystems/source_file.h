#pragma once

#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_items.h"
#include "discrec/filesystems/image_output.h"
#include "platform/base/descriptor.h"

struct stat;

// Something else may have taken the file's place since it was added: a pipe, for instance, keeps nobody waiting. Empty
// when it can't be read, for the reason in errno, or with errno 0 because it is no file any more.
platform::Descriptor OpenSourceFile(const std::string& path, struct stat& status);

// Writes the content of a file, as long as it was planned, and notes when the file has less, more or something else to
// give.
void WriteSourceFile(ImageOutput& out, const ImageItem& item, DamagedFiles& damaged);

// Whether another program has changed an open file since its status was taken.
bool HasChanged(int descriptor, const struct stat& before);
