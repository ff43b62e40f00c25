#pragma once

#include "sound/sound_source.h"

#include <optional>
#include <vector>

struct AVPacket;
struct AVStream;

// Turns the packets of one stream into samples, whether they come from a sound file or from a film. Rate and channels
// stay as they are: when the stream changes in the middle, what follows is converted.
class FFmpegSoundDecoder {
public:
    explicit FFmpegSoundDecoder(const AVStream& stream);
    ~FFmpegSoundDecoder();

    uint8_t GetError() const;
    int32_t GetSampleRate() const; // like the channels, certain once the first block has come
    uint8_t GetChannels() const;
    float GetPeak() const;
    bool HasGaps() const;           // something damaged was left out between healthy sound
    int64_t GetDelay() const;       // frames of what is left out before the sound; the times of blocks don't count them
    bool NeedsWhatIsBefore() const; // packets begin with the end of a block from the one before: no seek leads there

    // Takes a packet, the stream's first one first; null when no more come. Then Receive until it answers false.
    void Send(const AVPacket* packet);

    // What an encoder has put before the sound is left out, so a block may be empty.
    struct Block {
        std::vector<float> samples;
        std::optional<int64_t> time; // of its first frame, in frames since the stream's time 0
    };
    bool Receive(Block& block);

    void Flush(); // before packets from another place

private:
    struct Parts;

    const std::unique_ptr<Parts> m;
};
