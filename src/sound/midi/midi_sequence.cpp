/*
 * Finds the tick of a song's latest event, and the time at which a tick is reached when the tempo
 * changes on the way.
 */
#include "sound/midi/midi_sequence.h"

#include <algorithm>

int32_t LMidiSequence::GetLastTick() const
{
    int32_t last = 0;
    const auto look_at = [&last](const auto& events) {
        if (!events.empty())
            last = std::max(last, events.back().tick);
    };
    for (const LMidiTrack& track : tracks)
        look_at(track.events);
    look_at(tempos);
    look_at(time_signatures);
    look_at(key_signatures);
    return last;
}

int64_t LMidiTicksToMs(int32_t tick, int32_t division, const std::vector<LMidiTempoEvent>& tempos)
{
    double milliseconds = 0;
    double tempo = 500'000;
    int32_t from = 0;
    // At 48 ticks to a quarter note and 500,000 microseconds, 96 ticks take 500,000 / 48,000 * 96
    // = 1000 ms.
    const auto time_until = [&](int32_t to) { return tempo / (division * 1000.0) * (double(to) - from); };
    for (const LMidiTempoEvent& event : tempos) {
        if (event.tick > tick)
            break;
        milliseconds += time_until(event.tick);
        tempo = event.microseconds;
        from = event.tick;
    }
    return int64_t(milliseconds + time_until(tick));
}
