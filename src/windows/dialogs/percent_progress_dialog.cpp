/*
 * Hands each report of progress both to the bar and to the estimate of the time left, whose line
 * is hidden while the progress is unknown.
 */
#include "windows/dialogs/percent_progress_dialog.h"

void LPercentProgressDialog::OnInitDialog()
{
    LProgressDialog::OnInitDialog();
    // The estimate counts from here, not from the construction of the dialog.
    m_remaining_time = LRemainingTime(LRemainingTime::Clock::now());
}

void LPercentProgressDialog::SetProgress(double fraction)
{
    LProgressDialog::SetProgress(fraction);
    if (const auto line = m_remaining_time.Tell(fraction, LRemainingTime::Clock::now()))
        SetItemText(kPercentLine, *line);
}

void LPercentProgressDialog::SetIndeterminate()
{
    ShowItem(kPercentLine, false);
    LProgressDialog::SetIndeterminate();
}

void LPercentProgressDialog::SetDeterminate()
{
    ShowItem(kPercentLine, true);
    LProgressDialog::SetDeterminate();
}
