#pragma once

#include "audioformats/audio_tags.h"
#include "foundation/files/file.h"

#include <string>

// The tags of MPEG files: the one at the start, and the old one at the end for what that doesn't tell. False when there
// is neither.
bool LReadId3Tags(LAudioTags& tags, const std::string& path);

// One that begins at this place of a file.
bool LReadId3v2(LAudioTags& tags, LFile& file, int64_t offset);
bool LReadId3v1(LAudioTags& tags, LFile& file);
