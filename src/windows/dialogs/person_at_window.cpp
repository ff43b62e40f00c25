/*
 * Turns questions into message boxes and long tasks into runs under a progress window. Ask
 * reorders the buttons for the box and translates the pressed one back into an index of the
 * question. Watch picks the dialog with or without the time left and runs the task inside it.
 */
#include "windows/dialogs/person_at_window.h"

#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/percent_progress_dialog.h"
#include "windows/window.h"

#include <algorithm>
#include <iterator>

static LMessageBox::Style StyleOf(LQuestion::Kind kind)
{
    return kind == LQuestion::Kind::Error     ? LMessageBox::Style::Critical
           : kind == LQuestion::Kind::Warning ? LMessageBox::Style::Warning
                                              : LMessageBox::Style::Information;
}

// Of a box that was closed without any button.
static int AnswerByClosing(const LQuestion& question)
{
    if (question.if_closed >= 0)
        return question.if_closed;
    // That is what "Cancel" means, or else the second button.
    const auto cancel = std::ranges::find(question.buttons, "Cancel");
    // "Yes", "No", "Cancel" gives 2; "Yes", "No" gives 1.
    return cancel == question.buttons.end() ? 1 : int(cancel - question.buttons.begin());
}

// Expects one to three buttons, with by_return the index of one of them.
int LPersonAtWindow::Ask(const LQuestion& question)
{
    // Below, the flag is set only along with the answer if_nobody or for a single button, so that
    // a question that is skipped gets the answer the person gave.
    if (question.never_again && *question.never_again)
        return question.if_nobody;
    LMessageBox box(m_window.ContentView(), question.text, question.caption);
    box.style = StyleOf(question.kind);
    std::vector<int> order = {question.by_return}; // Return presses the first button of a box
    for (int button = 0; button < int(question.buttons.size()); button++)
        if (button != question.by_return)
            order.push_back(button);
    std::string* const places[] = {&box.button1, &box.button2, &box.button3};
    for (size_t i = 0; i < order.size(); i++)
        *places[i] = question.buttons[order[i]];
    if (question.never_again)
        box.suppressionTitle = question.never_again_text;

    const int pressed = box.Run();
    // Buttons of the box count from 1. With "Yes", "No" and by_return 1, order is {1, 0}: the box
    // shows "No" first, and pressing its button 2 gives order[1], which is 0, "Yes".
    const int answer = box.wasAnswered ? order[pressed - 1] : AnswerByClosing(question);
    // Who has answered "No" doesn't want a "Yes" from now on.
    const bool is_usual_answer = question.buttons.size() < 2 || answer == question.if_nobody;
    if (question.never_again)
        *question.never_again = box.suppressed && is_usual_answer;
    return answer;
}

LTaskResult LPersonAtWindow::Watch(const LLongTask& task)
{
    const auto watch = [&](LCancellableProgressDialog&& dialog) {
        return dialog.Run(m_window.ContentView(), [&](LTaskProgress& progress) {
            const LTaskResult result = task.run(progress);
            // A disc may be finished while the person still ponders whether to stop. The answer is
            // awaited here, inside Run, because Run hides the window as soon as this function
            // returns.
            const bool is_stopped = task.is_for_disc && result == LTaskResult::Done && !dialog.WaitForAnswer();
            return is_stopped ? LTaskResult::Cancelled : result;
        });
    };
    return task.tells_time_left
               ? watch(LPercentProgressDialog(task.title, task.stop_question, task.would_ruin_now))
               : watch(LCancellableProgressDialog(task.title, task.stop_question, task.would_ruin_now));
}

// Both lists share one box, the missing ones first; when both are empty, none appears.
void LPersonAtWindow::TellLeftOut(const std::vector<std::string>& missing, const std::vector<std::string>& not_needed)
{
    std::vector<std::string> all = missing;
    std::ranges::copy(not_needed, std::back_inserter(all));
    if (!all.empty())
        m_window.ShowWarningBox(Shorten(all), "Not everything was added to the disc");
}
