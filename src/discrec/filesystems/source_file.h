#pragma once

#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_items.h"
#include "discrec/filesystems/image_output.h"

struct stat;

// Writes the content of a file, as long as it was planned, and notes when the file has less, more or something else to
// give.
void WriteSourceFile(ImageOutput& out, const ImageItem& item, DamagedFiles& damaged);

// Whether another program has changed an open file since its status was taken.
bool HasChanged(int descriptor, const struct stat& before);
