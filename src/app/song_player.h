#pragma once

#include "platform/base/loop.h"
#include "sound/sound_player.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>

class LPerson;
class LWindow;
struct LAudioCDTrack;

// Plays the songs of a window's list before they are burned, one at a time. A song that was stopped goes on from there
// as long as no other one is chosen.
class SongPlayer : public LSoundPlayerNotify {
public:
    // Of the window. While a song plays, they show where it is.
    struct Controls {
        int32_t track_bar, label, time;
    };

    // The first function answers who is to be asked now, the second one is called whenever a song begins or stops.
    SongPlayer(LWindow& window, const Controls& controls, std::function<LPerson&()> person,
        std::function<void()> on_play_or_stop);

    void Play(size_t row, const LAudioCDTrack& track);
    void Stop();
    void Close(); // the window goes

    bool IsPlaying() const { return m_player.IsPlaying(); }
    bool IsPlaying(size_t row) const { return IsPlaying() && row == m_row; }

    // What happens in the list.
    void Choose(size_t row);
    void RowAdded(size_t row);
    void RowRemoved(size_t row);
    void Forget(); // all rows are others

    void OnTrackBarMoved();

private:
    void OnPlay() override;
    void OnStop() override;
    void OnEnd() override;
    void OnNoDevice() override;
    void OnPosition(LSoundTime position) override;
    void GoToStart();
    void ShowTime();

    LWindow& m_window;
    const Controls m_controls;
    const std::function<LPerson&()> m_person;
    const std::function<void()> m_on_play_or_stop;

    LSoundPlayer m_player;
    std::optional<size_t> m_row;
    LSoundTime m_length = 0, m_position = 0; // milliseconds
    platform::Token m_seek;                  // the track bar has moved, the player hasn't yet
};
