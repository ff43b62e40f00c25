#pragma once

#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_items.h"
#include "discrec/filesystems/image_output.h"

// Writes the content of a file, as long as it was planned. A note tells when the file has less, more or nothing to
// give.
void WriteSourceFile(ImageOutput& out, const ImageItem& item, DiscImageNotes& notes);
