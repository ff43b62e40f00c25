#pragma once

#include "audioformats/audio_cache.h"

#include <vector>

// A stretch of decoded sound, or of silence: one without a slot.
struct LSoundClip {
    LAudioCacheSlot slot{};
    int64_t length = 0;
    float gain = 1;
    int64_t offset = 0; // where it begins in the slot's sound
};

// Clips that are played one after the other.
class LSoundClipList {
public:
    LSoundClipList(int32_t sample_rate, uint8_t channels) : sample_rate(sample_rate), channels(channels) {}

    int64_t GetLength() const;

    // What stands at that place, and all behind it, moves on. Silence fills the way to a place behind the end.
    void Insert(int64_t position, const std::vector<LSoundClip>& others);

    int32_t sample_rate;
    uint8_t channels;
    std::vector<LSoundClip> clips;
};

// Decodes a whole source into a clip.
LTaskResult RenderSourceAsClip(LTaskProgress& progress, const LSoundSource& source, LSoundClip& clip);

LSoundSource LMakeClipSource(const LSoundClipList& list); // has an error without clips
