/*
 * Adds one line of text to a progress dialog that can be cancelled, and keeps the estimate that
 * fills it.
 */
#pragma once

#include "windows/dialogs/progress_dialog.h"
#include "windows/dialogs/remaining_time.h"

// Also tells the percentage and the time that the task will still take.
class LPercentProgressDialog : public LCancellableProgressDialog {
public:
    LPercentProgressDialog(std::string_view title, std::string_view question, std::function<bool()> asks_now = {})
        : LCancellableProgressDialog(title, question, std::move(asks_now))
    {
        // The layout measures this text, "100% Complete, Estimated Time Remaining: 00:00:00", so
        // it must be set before the window opens.
        m_widest_percent_line = LRemainingTime::Line(100, {});
    }

    void SetProgress(double fraction) override;
    void SetIndeterminate() override;
    void SetDeterminate() override;

protected:
    void OnInitDialog() override;

private:
    LRemainingTime m_remaining_time{LRemainingTime::Clock::now()};
};
