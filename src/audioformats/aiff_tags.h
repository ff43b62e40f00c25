#pragma once

#include "audioformats/audio_tags.h"

#include <string>

// What the chunks of an AIFF file tell: its own texts, an ID3 tag, markers. False when there is none of them.
bool LReadAiffTags(LAudioTags& tags, const std::string& path);
