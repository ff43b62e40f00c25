// Listening to the tracks before they are burned.

#include "app/main_dialog.h"
#include "audioformats/open_audio_file.h"
#include "compilation/file_to_add.h"
#include "discrec/writejobs/track_source.h"
#include "foundation/system/components.h"
#include "foundation/threads/run_or_leave.h"
#include "painting/gui_color.h"
#include "platform/graphics/desktop.h"
#include "video/preview/video_preview.h"

#include <algorithm>
#include <utility>

namespace {

// Opens a track and hands the sound over in source. After a cancel source stays as it was. After a
// failure it is filled too, because Play asks it for the reason.
LTaskResult OpenTrack(LPerson& person, const LAudioCDTrack& track, LSoundSource& source)
{
    // The task holds this shared pointer and a copy of the track, so it depends on nothing in this
    // stack frame.
    const auto opened = std::make_shared<LSoundSource>();
    const LTaskResult result = LRunOrLeave(person, track.path,
        [opened, track](LTaskProgress& progress) { return OpenTrackSource(progress, track, *opened); });
    if (result != LTaskResult::Cancelled)
        source = *opened;
    return result;
}

} // namespace

// Tells the person when it isn't, as before a burn.
bool MainDialog::IsFilmThere(const std::string& path)
{
    // An empty result gives false without a message; only a film that was examined and can't be
    // read brings up the question.
    const std::vector<FileToAdd> film = ExamineFiles(*m_person, {path});
    const std::string reason = film.empty() ? "" : FindReasonNotToRead(film[0]);
    if (!reason.empty())
        m_person->Ask(
            {.text = LFormat("%s: %s", path, reason), .caption = "Open error", .kind = LQuestion::Kind::Error});
    return !film.empty() && reason.empty();
}

void MainDialog::Play()
{
    const int32_t row = ListGetSelectedRow(kList);
    if (m_on_tool_page || IsFamily(DiscFamily::Data) || ListGetSelectedCount(kList) != 1)
        return;
    if (IsFamily(DiscFamily::Video)) {
        // A copy, so path and duration stay valid whatever happens to the list during the
        // examination and the preview.
        const VideoTitleEntry film = m_compilation->films[row];
        if (IsFilmThere(film.path))
            ShowVideoPreview(ContentView(), film.path, film.duration);
        return;
    }
    // With no selection the row is negative, and the cast makes it a huge number, so one
    // comparison rejects it and rows past the end. A second Play on the song that is playing
    // changes nothing.
    if (size_t(row) >= m_compilation->tracks.size() || (m_player.IsPlaying() && row == m_played_row))
        return;
    // The same row keeps m_play_position, so the song goes on where it was stopped; another row
    // sets it to 0.
    SetPlayedRow(row);

    const LAudioCDTrack track = m_compilation->tracks[row];
    LSoundSource source;
    const LTaskResult opened = OpenTrack(*m_person, track, source);
    if (opened == LTaskResult::Failed)
        m_person->Ask({.text = LDescribeAudioOpenError(source, track.path),
            .caption = "Open error",
            .kind = LQuestion::Kind::Error});
    if (opened != LTaskResult::Done)
        return;
    m_play_length = track.duration;
    m_player.Play(source, m_play_position);
}

// Another song begins at its start.
void MainDialog::SetPlayedRow(int32_t row)
{
    // This must come before the reset below: it stores the player's position, which would
    // otherwise become the start of the new song.
    StopPlayback();
    if (std::exchange(m_played_row, row) == row)
        return;
    m_play_position = 0;
    TrackBarSetPos(kTrackBar, 0);
}

void MainDialog::StopPlayback()
{
    if (!m_player.IsPlaying())
        return;
    // While a seek is pending, m_play_position already holds the place the person chose, and the
    // player's older position must not overwrite it.
    if (!m_seeking)
        m_play_position = m_player.GetPosition();
    m_player.Stop();
}

void MainDialog::OnPlay()
{
    StaticTextSetText(kFreeLabel, "Play Time:");
    StaticTextSetColor(kFreeLabel, LGuiColor{platform::desktopColors().windowText});
    ShowPlayPosition();
    OnUpdate();
}

void MainDialog::OnStop()
{
    m_seeking = false;
    KillTimer(kSeek);
    OnUpdate();
    UpdateCapacityText(); // in place of the position
    // ReopenChangedFiles passes over a row that is playing, so its file gets its turn now.
    LookForChangedFiles();
}

void MainDialog::OnEnd()
{
    if (m_seeking)
        return; // the person was faster
    m_play_position = 0;
    TrackBarSetPos(kTrackBar, 0);
}

void MainDialog::OnNoDevice()
{
    const std::string missing = LExplainMissingComponent("pulse");
    m_person->Ask({.text = missing.empty() ? "Cannot access any sound device for playback." : missing,
        .caption = "Orvelle Disc Burning",
        .kind = LQuestion::Kind::Error});
}

void MainDialog::OnPosition(LSoundTime position)
{
    if (position == 0 || m_seeking)
        return;
    m_play_position = std::max<LSoundTime>(0, position);
    ShowPlayPosition();
}

void MainDialog::ShowPlayPosition()
{
    // The track bar counts in percent: position 30 of length 120 gives 25. An unknown length of 0
    // would divide by zero and shows 0.
    TrackBarSetPos(kTrackBar, m_play_length > 0 ? int32_t(m_play_position * 100 / m_play_length) : 0);
    StaticTextSetText(kFreeValue, LFormatTimeHMS(m_play_position));
}

void MainDialog::UpdatePlayButtons()
{
    const bool playing = m_player.IsPlaying();
    const bool can_play = !playing && !IsFamily(DiscFamily::Data) && ListGetSelectedCount(kList) == 1;
    LSetViewEnabled(GetItem(kPlayButton), can_play);
    LSetViewEnabled(GetItem(kStopButton), playing);
    LSetViewEnabled(GetItem(kTrackBar), playing);
    for (int32_t id : {kUsedLabel, kUsedValue})
        ShowItem(id, !playing && !m_on_tool_page);
}

// The position follows the knob at once, the sound when the knob has come to rest.
void MainDialog::OnTrackBarMoved()
{
    m_play_position = m_play_length * TrackBarGetPos(kTrackBar) / 100;
    StaticTextSetText(kFreeValue, LFormatTimeHMS(m_play_position));
    m_seeking = true;
    SetTimer(kSeek, 500);
}

void MainDialog::Seek()
{
    m_seeking = false;
    m_player.Seek(m_play_position);
}

void MainDialog::OnSelectionChanged()
{
    const int32_t row = ListGetSelectedRow(kList);
    // A cleared selection gives a negative row and lets the song play on.
    if (row >= 0 && row != m_played_row)
        SetPlayedRow(row);
}
