#pragma once

#include "foundation/threads/notifications.h"
#include "platform/audio/sound_output.h"
#include "sound/level_meter.h"
#include "sound/sound_source.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

// One sound on its way to an output. A thread reads the source some seconds ahead, so that a slow one is not heard; it
// has the source for itself. Positions are those of the source's frames.
class LPlayback : public platform::SoundSupply {
public:
    LPlayback(int32_t sample_rate, uint8_t channels, LSoundTime from, LNotifyAddress player);

    // On a thread of its own, until Stop. The source is let go then.
    void ReadAhead(LSoundSource& source);

    void Seek(LSoundTime position, platform::SoundOutput& output);
    bool Stop(std::chrono::milliseconds longest_wait); // whether the source is free again

    // The player is told when there are some.
    enum class State { Playing, Ended, Lost, NoDevice };
    struct News {
        State state;
        std::optional<LLevels> levels;
    };
    News TakeNews();

    LSoundTime PositionAt(int64_t heard); // when so many frames of the output have been heard
    int32_t SampleRate() const { return m_sample_rate; }

private:
    struct Block {
        LSoundTime position;
        std::vector<float> samples;
        int64_t taken = 0; // frames
    };
    // What the output has taken and hasn't been heard yet. Between two pieces there is silence.
    struct Piece {
        int64_t start; // counted from the output's first frame
        LSoundTime position;
        int64_t frames;
    };

    void take(int32_t* samples, size_t frames, int64_t heard) override;
    void outputFailed() override;
    int64_t TakeFromBlock(float* samples, int64_t frames);
    void SetPosition(int64_t heard);
    void TellPlayer();
    bool IsInterrupted();
    bool IsLow() const { return m_frames_ahead < m_most_ahead * 3 / 4; } // what has been read ahead

    const int32_t m_sample_rate;
    const uint8_t m_channels;
    const LNotifyAddress m_player;
    const int64_t m_most_ahead; // frames

    std::mutex m_lock; // for what follows
    std::condition_variable m_changed;
    bool m_stops = false, m_has_stopped = false;
    std::optional<LSoundTime> m_seek;
    bool m_is_all_read = false;
    std::deque<Block> m_blocks;
    int64_t m_frames_ahead = 0; // in the blocks
    int64_t m_frames_taken = 0; // by the output
    std::deque<Piece> m_pieces;
    LSoundTime m_position; // that is heard now

    State m_state = State::Playing;
    LLevelMeter m_meter;
    std::optional<LLevels> m_levels;
    bool m_player_knows = false; // that there are news
};
