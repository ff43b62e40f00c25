/*
 * Runs a task while its wizard page is shown, then moves the wizard on. OnSetActive clears the
 * text lines and posts a command; its handler, Run, disables the buttons, calls RunTask between
 * Begin and End and gives the result to OnTaskDone. m_running is true during that time and decides
 * how OnCancel answers.
 */
#include "controls/wizard_progress_page.h"

#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/window_guard.h"

static constexpr int32_t kRun = 7601;

void LWizardProgressPage::OnInitDialog()
{
    // The bar is created last, so finding it means that the lines are there too.
    if (GetItem(kBar))
        return;
    const int32_t margin = LCharactersWide(*this, 2);
    const int32_t width = GetClientSize().width - 2 * margin;
    const int32_t line = LCharactersHigh(*this, 1.23f);
    int32_t y = line;
    for (int32_t id = kFirstLine; id < kFirstLine + kLineCount; ++id) {
        CreateStaticText(id, {}, {.cut = LStaticTextFormat::Cut::End});
        SetItemRect(id, margin, y, width, line);
        y += line;
    }
    CreateProgressBar(kBar);
    SetItemRect(kBar, margin, y + line / 2, width, LCharactersHigh(*this, 0.35f));
}

void LWizardProgressPage::OnSetActive()
{
    for (int line = 0; line < kLineCount; ++line)
        SetText({}, line);
    PostCommand(kRun); // the window has to be there first
}

void LWizardProgressPage::OnCommand(int32_t command, int32_t extra)
{
    if (command == kRun)
        Run();
    else
        LWizardPage::OnCommand(command, extra);
}

void LWizardProgressPage::Run()
{
    // A second kRun that arrives during the task must not start it again.
    if (m_running)
        return;
    const LWindowGuard still_there(*this);
    m_running = true;
    EnableBack(false);
    EnableNext(false);
    EnableFinish(false);
    Begin();
    const LTaskResult result = RunTask(*this);
    End();
    m_running = false;
    // The page or the wizard may be gone by now. OnTaskDone uses Wizard() without a check, so it
    // must not be reached then.
    if (!still_there || !Wizard())
        return;
    EnableNext(true);
    EnableFinish(true);
    OnTaskDone(result);
}

void LWizardProgressPage::OnTaskDone(LTaskResult result)
{
    if (result == LTaskResult::Cancelled)
        Wizard()->EndDialog(kCommandCancel);
    else
        Wizard()->Next();
}

bool LWizardProgressPage::OnCancel()
{
    if (!m_running)
        return true;
    // The wizard stays open for now; Run ends it once RunTask returns Cancelled.
    Cancel();
    return false;
}

void LWizardProgressPage::ShowError(std::string_view text)
{
    LMessageBox box(ContentView(), text, "Orvelle");
    box.style = LMessageBox::Style::Critical;
    box.Run();
}

void LWizardProgressPage::SetText(std::string_view text, int line)
{
    // Lines count from 0; any other number is ignored, so it can't reach another control's id.
    if (line >= 0 && line < kLineCount)
        StaticTextSetText(kFirstLine + line, text);
}

void LWizardProgressPage::SetProgress(double fraction)
{
    ProgressSetPos(kBar, fraction);
}

void LWizardProgressPage::SetIndeterminate()
{
    ProgressSetIndeterminate(kBar);
}

void LWizardProgressPage::SetDeterminate()
{
    ProgressClearIndeterminate(kBar);
}
