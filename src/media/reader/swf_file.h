#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A piece of a Flash film.
struct SwfTag {
    enum Code {
        End = 0,
        ShowFrame = 1,
        PlaceObject = 4,
        RemoveObject = 5,
        DefineSound = 14,
        StartSound = 15,
        SoundStreamHead = 18,
        SoundStreamBlock = 19,
        PlaceObject2 = 26,
        RemoveObject2 = 28,
        DefineSprite = 39,
        SoundStreamHead2 = 45,
        PlaceObject3 = 70,
    };

    int code = End;
    int frame = 0;            // pictures before it
    bool isLong = false;      // its length stands in four bytes of its own
    std::string body;         // of a sprite, only what comes before its tags
    std::vector<SwfTag> tags; // of a sprite, its last one included

    bool IsSound() const;
    std::string ToBytes() const; // a sprite goes without its sounds
};

// An uncompressed Flash film. FFmpeg reads its pictures, but knows neither their rate nor how many they are.
struct SwfFile {
    int version = 0;
    double frameRate = 0; // pictures a second; 0 when the file names none
    int frameCount = 0;
    std::vector<SwfTag> tags;

    bool Read(const std::string& path); // false when it is damaged or compressed
    bool Parse(std::string_view bytes);
};

// What the bodies of tags say; nothing when the tag is of another kind, or too short.

// Where something comes on the stage, or leaves it.
struct SwfPlacement {
    std::optional<int> character; // one that is there already is only changed
    int depth = 0;
    bool isEmpty = false; // neither brings something nor changes it
};
std::optional<SwfPlacement> GetSwfPlacement(const SwfTag& tag);

enum class SwfSoundFormat { Pcm, Adpcm, Mp3, LittleEndianPcm }; // and others, by their numbers

struct SwfSoundType {
    SwfSoundFormat format;
    int rate; // 0 to 3: 5.5, 11, 22 and 44 kHz
    bool has16Bits;
    bool isStereo;
};

struct SwfSound {
    int id;
    SwfSoundType type;
    uint32_t sampleCount;
    int skippedSamples = 0; // of MP3
    std::string_view data;  // in the tag's body
};
std::optional<SwfSound> GetSwfSound(const SwfTag& tag);

struct SwfSoundStart {
    int id;
    bool stops, onlyOnce; // stops the sound instead; doesn't start it when it is playing
    std::optional<uint32_t> begin, end;
    std::optional<int> loops;
    std::string_view envelope; // eight bytes for each of its points
};
std::optional<SwfSoundStart> GetSwfSoundStart(const SwfTag& tag);

// Of the blocks that follow.
struct SwfSoundStream {
    SwfSoundType playback; // as the film's maker wished
    SwfSoundType type;
    int samplesInBlock;
    int latency = 0; // of MP3
};
std::optional<SwfSoundStream> GetSwfSoundStream(const SwfTag& tag);
