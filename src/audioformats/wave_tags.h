#pragma once

#include "audioformats/audio_tags.h"

#include <string>

// What the chunks of a WAV file tell: titles as Windows programs write them, those of broadcasters, an ID3 tag,
// markers. False when it is none, or a big-endian one, which FFmpeg knows.
bool LReadWaveTags(LAudioTags& tags, const std::string& path);
