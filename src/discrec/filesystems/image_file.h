#pragma once

#include "discrec/filesystems/disc_image.h"

// Writes all of the image into an open file. Failed when the file takes no more; errno then says why. Notes as in
// DiscImage::Write.
LTaskResult WriteImageFile(LTaskProgress& progress, const DiscImage& image, int file, DiscImageNotes& notes);
