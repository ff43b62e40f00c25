/*
 * Plays one track of a window's list and keeps the track bar, label and time in step with it. Play
 * opens the sound and hands it to m_player, whose notifications then move the controls. m_position
 * is where the next Play begins: it follows the player, or the knob while a seek waits. m_row
 * follows its song as rows come and go, and Forget drops both.
 */
#include "app/song_player.h"

#include "audioformats/open_audio_file.h"
#include "discrec/writejobs/track_source.h"
#include "foundation/system/components.h"
#include "foundation/threads/run_or_leave.h"
#include "painting/gui_color.h"
#include "platform/graphics/desktop.h"
#include "sound/sound_time.h"
#include "windows/window.h"

#include <algorithm>
#include <utility>

static LTaskResult OpenTrack(LPerson& person, const LAudioCDTrack& track, LSoundSource& source)
{
    // The task shares ownership, so the source lives as long as the task does. After a cancel it
    // isn't read; after a failure it is still copied, because Play describes the error from it.
    const auto opened = std::make_shared<LSoundSource>();
    const LTaskResult result = LRunOrLeave(person, track.path,
        [opened, track](LTaskProgress& progress) { return OpenTrackSource(progress, track, *opened); });
    if (result != LTaskResult::Cancelled)
        source = *opened;
    return result;
}

SongPlayer::SongPlayer(
    LWindow& window, const Controls& controls, std::function<LPerson&()> person, std::function<void()> on_play_or_stop)
    : m_window(window), m_controls(controls), m_person(std::move(person)), m_on_play_or_stop(std::move(on_play_or_stop))
{
    m_player.SetNotify(this);
}

void SongPlayer::Play(size_t row, const LAudioCDTrack& given_track)
{
    if (IsPlaying(row))
        return;
    // Another row resets m_position, the same row keeps it. That is how a stopped song goes on
    // where it was.
    Choose(row);

    const LAudioCDTrack track = given_track; // the list may change while it is opened
    LSoundSource source;
    const LTaskResult opened = OpenTrack(m_person(), track, source);
    if (opened == LTaskResult::Failed)
        m_person().Ask({.text = LDescribeAudioOpenError(source, track.path),
            .caption = "Open error",
            .kind = LQuestion::Kind::Error});
    if (opened != LTaskResult::Done)
        return;
    // Must be set before the player starts, since OnPlay shows the time and divides by it.
    m_length = track.duration;
    m_player.Play(source, m_position);
}

void SongPlayer::Stop()
{
    if (!IsPlaying())
        return;
    // While a seek waits, m_position already holds the place of the knob, and the player's
    // position would undo the move.
    if (!m_seek)
        m_position = m_player.GetPosition();
    m_player.Stop();
}

void SongPlayer::Close()
{
    // Notifications end first, so stopping no longer reaches the window. OnStop then can't clear
    // the seek, which is why it is done here.
    m_player.SetNotify(nullptr);
    m_player.Stop();
    m_seek.reset();
}

void SongPlayer::Choose(size_t row)
{
    if (row == m_row)
        return;
    Forget();
    m_row = row;
}

void SongPlayer::RowAdded(size_t row)
{
    // With row 3 chosen, adding at 3 makes it 4, while adding at 4 leaves it.
    if (m_row && row <= *m_row)
        ++*m_row;
}

void SongPlayer::RowRemoved(size_t row)
{
    if (row == m_row)
        Forget();
    else if (m_row && row < *m_row)
        --*m_row;
}

void SongPlayer::Forget()
{
    // Stop stores the position it reached, so GoToStart has to come after it.
    Stop();
    m_row.reset();
    GoToStart();
}

void SongPlayer::GoToStart()
{
    m_position = 0;
    m_window.TrackBarSetPos(m_controls.track_bar, 0);
}

void SongPlayer::OnPlay()
{
    m_window.StaticTextSetText(m_controls.label, "Play Time:");
    m_window.StaticTextSetColor(m_controls.label, LGuiColor{platform::desktopColors().windowText});
    ShowTime();
    m_on_play_or_stop();
}

void SongPlayer::OnStop()
{
    m_seek.reset();
    m_on_play_or_stop();
}

void SongPlayer::OnEnd()
{
    if (!m_seek) // else the person was faster
        GoToStart();
}

void SongPlayer::OnNoDevice()
{
    const std::string missing = LExplainMissingComponent("pulse");
    m_person().Ask({.text = missing.empty() ? "Cannot access any sound device for playback." : missing,
        .caption = "Orvelle Disc Burning",
        .kind = LQuestion::Kind::Error});
}

void SongPlayer::OnPosition(LSoundTime position)
{
    if (position == 0 || m_seek)
        return;
    m_position = std::max<LSoundTime>(0, position);
    ShowTime();
}

void SongPlayer::ShowTime()
{
    // In hundredths: 90000 of 240000 gives 37. A length of 0 would otherwise be a division by
    // zero.
    m_window.TrackBarSetPos(m_controls.track_bar, m_length > 0 ? int32_t(m_position * 100 / m_length) : 0);
    m_window.StaticTextSetText(m_controls.time, LFormatTimeHMS(m_position));
}

// The time follows the knob at once, the sound when the knob has come to rest.
void SongPlayer::OnTrackBarMoved()
{
    m_position = m_length * m_window.TrackBarGetPos(m_controls.track_bar) / 100;
    m_window.StaticTextSetText(m_controls.time, LFormatTimeHMS(m_position));
    // Each move replaces the timer before, so the player seeks half a second after the last one.
    // Until then OnPosition leaves the knob alone.
    m_seek = platform::timer(500, [this] {
        m_seek.reset();
        m_player.Seek(m_position);
    });
}
