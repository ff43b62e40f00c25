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

// The tag at the start of a file with this title, artist, album, genre and track number in place of its own. The rest
// of it stays, such as the picture.
std::string LMakeId3v2(LFile& file, const LAudioTags& titles);
