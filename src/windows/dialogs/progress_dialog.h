#pragma once

#include "windows/dialogs/dialog.h"
#include "windows/dialogs/modal_session.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// The window under which a long task runs on the main thread. The task reports to it as to any other LTaskProgress; the
// window stays alive with every question and wait of the task. Work that blocks goes to a thread: see LRunThreaded.
class LProgressDialog : public LDialog, public LModalSession {
public:
    explicit LProgressDialog(std::string_view title) : LModalSession(static_cast<LWindow&>(*this)), m_title(title) {}

    // The window lies over the parent's; without a parent over the modal window. Nothing is run, and the task counts as
    // failed, while the parent is being fitted to its screen.
    LTaskResult Run(platform::View* parent, const std::function<LTaskResult(LTaskProgress&)>& task);

    // For work that the caller does itself between the two; false in the same case.
    bool ShowProgress(platform::View* parent);
    void Hide();

    void ShowError(std::string_view text) override;
    void SetText(std::string_view text, int line) override;
    void SetProgress(double fraction) override;
    void SetIndeterminate() override;
    void SetDeterminate() override;

    // Every way to end the window asks for a cancel.
    void EndDialog(int32_t) override { ConfirmCancel(); }
    void Close() override { ConfirmCancel(); }

protected:
    virtual void ConfirmCancel() { CancelTask(); }
    virtual void CancelTask(); // the task sees it at its next question or wait, and the window stays until it returns

    void OnInitDialog() override;
    void WillHandleEvents() override;

    int32_t m_icon_id = 300; // the picture at the left: the program's own

    // A line below the bar.
    static constexpr int32_t kPercentLine = 106;
    std::string m_widest_percent_line; // the window is wide enough for it; empty: there is no such line

private:
    bool Open(platform::View* parent);

    std::string m_title;
    // A task may name each of 100,000 files: of what comes between two looks at the events only the first and the last
    // text are shown.
    struct Line {
        bool has_changed = false;
        std::optional<std::string> next = {};
    };
    void ShowText(const std::string& text, int line);

    Line m_lines[2];
};

// For work that its caller does itself between ShowProgress and Hide. A cancel closes the window at once.
class LPlainProgressDialog : public LProgressDialog {
public:
    using LProgressDialog::LProgressDialog;
    ~LPlainProgressDialog() override { Hide(); }

protected:
    void CancelTask() override { Hide(); }
};

class LOpenMessageBox;

// Asks before it cancels what can't be done again, such as writing a disc. The task goes on meanwhile.
class LCancellableProgressDialog : public LProgressDialog {
public:
    // An empty question is never asked, and others only when asks_now agrees.
    LCancellableProgressDialog(std::string_view title, std::string_view question, std::function<bool()> asks_now = {})
        : LProgressDialog(title), m_question(question), m_asks_now(std::move(asks_now))
    {
    }

    bool WaitForAnswer(); // to the question, if it is open; false when the person wants no more

protected:
    void ConfirmCancel() override;
    void OnDestroy() override { m_open_question.reset(); } // the work is done

private:
    std::string m_question;
    std::function<bool()> m_asks_now; // none: always
    std::shared_ptr<LOpenMessageBox> m_open_question;
};
