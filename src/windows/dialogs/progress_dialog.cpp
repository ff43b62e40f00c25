/*
 * Keeps a progress window open while a task runs on the same thread. Showing it opens the window
 * first and then the modal session; hiding it goes the other way round. In between the task
 * reports texts and progress, and texts that come too fast are held back until events are handled
 * next. A cancel only sets a flag that the task has to look at, and the cancellable dialog may
 * first ask in a box that doesn't stop the task.
 */
#include "windows/dialogs/progress_dialog.h"

#include "foundation/system/unattended.h"
#include "platform/ui/application.h"
#include "windows/content_view.h"
#include "windows/dialogs/open_message_box.h"

#include <algorithm>
#include <utility>

using platform::View;

namespace {

constexpr int32_t kFirstLine = 101; // the second one follows
constexpr int32_t kBar = 104;
constexpr int32_t kFooter = 107;
constexpr int32_t kPicture = 110;

constexpr int32_t kPictureSize = 64; // points

} // namespace

LTaskResult LProgressDialog::Run(View* parent, const std::function<LTaskResult(LTaskProgress&)>& task)
{
    if (!ShowProgress(parent))
        return LTaskResult::Failed;
    const LTaskResult result = task(*this);
    Hide();
    return result;
}

// Unattended there is no window, but the session still begins, so that the task can report and ask
// as usual.
bool LProgressDialog::ShowProgress(View* parent)
{
    if (!LIsUnattended() && !Open(parent))
        return false;
    Begin();
    return true;
}

bool LProgressDialog::Open(View* parent)
{
    if (!parent)
        parent = LGetModalWindowContentView();
    LWindow* above = LGetOwnerWindow(parent);
    if (above && !above->IsTopLevel())
        above = above->GetTopLevelWindow();
    if (above && !above->IsResizeIdle())
        return false;

    // The size is a placeholder, which OnInitDialog replaces once it has measured the texts.
    CreateDialogWindow(1, 1, parent);
    SetParentWindow(above);
    SetModalPanelLevel();
    if (!InitAndShow(ShowAt::CentredOnParent, true))
        return false;
    CommitText(); // nothing has the focus: what is still being typed must not press "Cancel"
    PutOverParent();
    return true;
}

void LProgressDialog::Hide()
{
    // The session goes before the window that it runs on. A second Hide, as from the destructor of
    // LPlainProgressDialog after a cancel, finds no session to end.
    End();
    Destroy();
}

void LProgressDialog::OnInitDialog()
{
    const auto wide = [this](float count) { return LCharactersWide(*this, count); };
    const auto high = [this](float count) { return LCharactersHigh(*this, count); };
    const int line = high(1.23f);
    const int gap = high(0.59f);
    const int left = wide(2);
    const int top = high(0.94f);
    const int picture = int(kPictureSize * GetScaleFactor());
    const int text_left = left + picture + wide(1.25f);
    // The text gets what the picture and margins leave of 55 characters, or more when the
    // percentage line needs it.
    const int text_width = std::max(wide(55) - text_left - left, MeasureText(m_widest_percent_line));
    const int width = text_left + text_width + left;
    const int height = high(7.5f) + (m_widest_percent_line.empty() ? 0 : gap + line);
    SetTitle(m_title);
    SetClosable(false);
    SetWindowSize(width, height);

    CreateResourceImage(kPicture);
    ImageSetResource(kPicture, m_icon_id);
    SetItemRect(kPicture, left, top, picture, picture);

    // In heights of a character, the lines begin at 0.94 and 2.17, the bar at 3.99 and the
    // percentage line at 4.93. That one ends at 6.16, in a window of 9.32 instead of 7.5.
    int y = top;
    const auto add_line = [&](int32_t id) {
        CreateStaticText(id, {}, {.cut = LStaticTextFormat::Cut::End});
        SetItemRect(id, text_left, y, text_width, line);
        y += line;
    };
    add_line(kFirstLine);
    add_line(kFirstLine + 1);
    y += gap;
    CreateProgressBar(kBar);
    SetItemRect(kBar, text_left, y, text_width, high(0.35f));
    y += high(0.35f) + gap;
    if (!m_widest_percent_line.empty())
        add_line(kPercentLine);

    CreatePushButton(kCommandCancel, "Cancel");
    ButtonSetCancel(kCommandCancel);
    PlaceDialogButtons(0, 0, width, height);
    CreateStaticText(kFooter, "Orvelle");
    SetItemRect(kFooter, text_left, height - top - line, GetItemTextWidth(kFooter), line);
}

void LProgressDialog::CancelTask()
{
    // Cancelling can't be asked for again with the button while the task winds down.
    LSetViewEnabled(GetItem(kCommandCancel), false);
    Cancel();
}

void LProgressDialog::ShowError(std::string_view text)
{
    WillHandleEvents(); // the box handles them itself
    LMessageBox box(ContentView(), text, m_title);
    box.style = LMessageBox::Style::Critical;
    box.button1 = "Continue";
    box.Run();
}

void LProgressDialog::SetText(std::string_view text, int line)
{
    if (line != 0 && line != 1)
        return;
    // Of "a", "b" and "c" between two looks at the events, "a" is set at once, "b" waits in next
    // and "c" replaces it; WillHandleEvents then shows "c".
    if (std::exchange(m_lines[line].has_changed, true))
        m_lines[line].next = text;
    else
        ShowText(std::string(text), line);
}

void LProgressDialog::ShowText(const std::string& text, int line)
{
    SetItemText(kFirstLine + line, text);
    LSetViewEnabled(GetItem(kFirstLine + line), true);
}

void LProgressDialog::WillHandleEvents()
{
    for (int line : {0, 1}) {
        if (m_lines[line].next)
            ShowText(*m_lines[line].next, line);
        // Clears the flag too, so the next text is again set without waiting.
        m_lines[line] = {};
    }
}

void LProgressDialog::SetProgress(double fraction)
{
    ProgressSetPos(kBar, fraction);
}

void LProgressDialog::SetIndeterminate()
{
    ProgressSetIndeterminate(kBar);
}

void LProgressDialog::SetDeterminate()
{
    ProgressClearIndeterminate(kBar);
}

void LCancellableProgressDialog::ConfirmCancel()
{
    // Without asks_now a question that isn't empty is always asked.
    if (m_question.empty() || (m_asks_now && !m_asks_now()))
        return CancelTask();
    // A further try to close the window leaves the open question as it is.
    if (m_open_question && m_open_question->IsOpen())
        return;
    LMessageBox box(ContentView(), m_question, "Confirm Cancel");
    box.style = LMessageBox::Style::Warning;
    box.button1 = "Continue"; // Return must not ruin a disc
    box.button2 = "Abort Anyway";
    constexpr int kAbort = 2;
    m_open_question = std::make_shared<LOpenMessageBox>(std::move(box), [this](int button) {
        if (button == kAbort)
            CancelTask();
    });
}

// Looks again after each wait, until the box has closed or Wait returns true. "Continue" and
// Escape cancel nothing, so the result is then true unless the task was cancelled otherwise.
bool LCancellableProgressDialog::WaitForAnswer()
{
    constexpr uint32_t kMilliseconds = 100;
    while (m_open_question && m_open_question->IsOpen() && !Wait(kMilliseconds)) {
    }
    return !IsCancelled();
}
