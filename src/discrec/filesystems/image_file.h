#pragma once

#include "discrec/filesystems/disc_image.h"

// Writes all of the image into an open file. Failed when the file takes no more; errno then says why.
LTaskResult WriteImageFile(LTaskProgress& progress, const DiscImage& image, int file, DamagedFiles& damaged);
