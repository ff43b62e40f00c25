#pragma once

#include "discrec/filesystems/disc_image.h"

// Writes the image into a file, which appears under its name only when it is complete.
//
// Failed means that there is no image, or that it lacks the content of some of its files; the notes say which. They
// also tell when the file may not be written at all because it is itself one of those that go into the image.
LTaskResult WriteImageFile(
    LTaskProgress& progress, const DiscImage& image, const std::string& path, DiscImageNotes& notes);
