// Listening to the tracks before they are burned.

#include "app/main_dialog.h"

#include <algorithm>

void MainDialog::StopPlayback()
{
    if (!m_player.IsPlaying())
        return;
    m_play_position = m_player.GetPosition();
    m_player.Stop();
}

void MainDialog::OnPlay()
{
    UpdatePlayButtons();
}

void MainDialog::OnStop()
{
    UpdatePlayButtons();
    UpdateCapacityText(); // in place of the position
}

void MainDialog::OnPosition(LSoundTime& position)
{
    if (position == 0)
        return;
    if (m_seeking) {
        position = m_play_position;
        return;
    }
    m_play_position = std::max<LSoundTime>(0, position);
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
    if (row < 0 || row == m_played_row)
        return;
    StopPlayback();
    m_played_row = row;
    m_play_position = 0;
    TrackBarSetPos(kTrackBar, 0);
}
