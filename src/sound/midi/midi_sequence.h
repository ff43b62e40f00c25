#pragma once

#include "foundation/threads/task_progress.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What a channel is told. Ticks count from the start of the song.
struct LMidiEvent {
    int32_t tick = 0;
    uint8_t status = 0; // 0x80 to 0xEF, the channel in the low four bits
    uint8_t data1 = 0;
    uint8_t data2 = 0;

    bool HasTwoBytes() const { return status < 0xC0 || status >= 0xE0; }
    bool operator==(const LMidiEvent&) const = default;
};

struct LMidiTrack {
    std::vector<LMidiEvent> events;
    std::string name;
};

struct LMidiTempoEvent {
    int32_t tick;
    uint32_t microseconds; // of a quarter note
};

struct LMidiTimeSignature {
    int32_t tick;
    uint8_t numerator;
    uint8_t denominator; // a power of two
    uint8_t clocks;      // from one click of the metronome to the next
    uint8_t notes32;     // 32nd notes in a quarter note
};

struct LMidiKeySignature {
    int32_t tick;
    int8_t sharps; // flats below 0
    uint8_t minor;
};

// A song as notes.
class LMidiSequence {
public:
    // Reads a Standard MIDI File of format 0 or 1. What was read before a failure stays.
    LTaskResult LoadFile(LTaskProgress& progress, const std::string& path);
    LTaskResult Load(LTaskProgress& progress, std::string_view file);

    std::string Save() const; // a file of format 1: tempos first, then the tracks

    int32_t GetLastTick() const;

    std::vector<LMidiTrack> tracks = std::vector<LMidiTrack>(1);
    std::vector<LMidiTempoEvent> tempos; // these three in order of time
    std::vector<LMidiTimeSignature> time_signatures;
    std::vector<LMidiKeySignature> key_signatures;
    int32_t division = 48; // ticks of a quarter note
    std::string notice;
    std::string name;
};

// How far into the song a tick is.
int64_t LMidiTicksToMs(int32_t tick, int32_t division, const std::vector<LMidiTempoEvent>& tempos);
