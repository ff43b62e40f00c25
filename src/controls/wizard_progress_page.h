#pragma once

#include "controls/wizard.h"
#include "windows/dialogs/modal_session.h"

#include <string>

// A page that runs a task as soon as it is shown, and shows how far it is in three lines of text and a bar. Meanwhile
// only Cancel works, and the page stays until the task has seen it. Create the page with controls of these ids to place
// them elsewhere.
class LWizardProgressPage : public LWizardPage, public LModalSession {
public:
    static constexpr int32_t kFirstLine = 7602;
    static constexpr int32_t kLineCount = 3;
    static constexpr int32_t kBar = 7605;

    LWizardProgressPage() : LModalSession(static_cast<LWindow&>(*this)) {}

    virtual LTaskResult RunTask(LTaskProgress& progress) = 0;
    virtual void OnTaskDone(LTaskResult result); // a cancelled task cancels the wizard; else it moves on

    void ShowError(std::string_view text) override;
    void SetText(std::string_view text, int line) override;
    void SetProgress(double fraction) override;
    void SetIndeterminate() override;
    void SetDeterminate() override;

    void OnInitDialog() override;
    void OnSetActive() override;
    bool OnCancel() override;
    void OnCommand(int32_t command, int32_t extra) override;

private:
    void Run();

    bool m_running = false;
};
