#include "foundation/threads/threaded_task.h"

#include "foundation/threads/thread.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

namespace {

constexpr uint32_t kReportInterval = 100;

class ThreadedTask : public LThread {
public:
    explicit ThreadedTask(std::function<LTaskResult(LTaskProgress&)> task) : m_task(std::move(task)) {}
    ~ThreadedTask() override { StopAndWait(); }

    LTaskResult Result() const { return m_result; }

    void ShowError(std::string_view text) override
    {
        std::lock_guard guard(m_lock);
        m_errors.emplace_back(text);
    }
    void SetText(std::string_view text, int line) override
    {
        std::lock_guard guard(m_lock);
        if (size_t(line) < m_texts.size())
            m_texts[line] = text;
    }
    void SetProgress(double fraction) override
    {
        std::lock_guard guard(m_lock);
        m_fraction = fraction;
    }
    void SetIndeterminate() override
    {
        std::lock_guard guard(m_lock);
        m_is_determinate = false;
    }
    void SetDeterminate() override
    {
        std::lock_guard guard(m_lock);
        m_is_determinate = true;
    }

    // On the caller's thread.
    void PassOn(LTaskProgress& progress)
    {
        std::array<std::optional<std::string>, 2> texts;
        std::optional<bool> is_determinate;
        std::optional<double> fraction;
        std::vector<std::string> errors;
        {
            std::lock_guard guard(m_lock);
            texts.swap(m_texts);
            is_determinate.swap(m_is_determinate);
            fraction.swap(m_fraction);
            errors.swap(m_errors);
        }
        for (size_t line = 0; line < texts.size(); line++)
            if (texts[line])
                progress.SetText(*texts[line], int(line));
        if (is_determinate)
            *is_determinate ? progress.SetDeterminate() : progress.SetIndeterminate();
        if (fraction)
            progress.SetProgress(*fraction);
        for (const std::string& error : errors)
            progress.ShowError(error);
    }

private:
    void Run() override { m_result = m_task(*this); }

    std::function<LTaskResult(LTaskProgress&)> m_task;
    LTaskResult m_result = LTaskResult::Failed;

    LLockObject m_lock; // for what follows
    std::array<std::optional<std::string>, 2> m_texts;
    std::optional<bool> m_is_determinate;
    std::optional<double> m_fraction;
    std::vector<std::string> m_errors;
};

} // namespace

LTaskResult LRunThreaded(LTaskProgress& progress, std::function<LTaskResult(LTaskProgress&)> task)
{
    ThreadedTask thread(std::move(task));
    if (!thread.Start())
        return LTaskResult::Failed;
    while (!thread.Finished().IsSet()) {
        const bool is_cancelled = progress.WaitForSignal(thread.Finished(), kReportInterval) == LWaitResult::Cancelled;
        thread.PassOn(progress);
        if (is_cancelled) {
            thread.RequestStop();
            progress.SetText("Waiting for the process to stop", 0);
            thread.Finished().Wait(kReportInterval);
        }
    }
    thread.StopAndWait();
    thread.PassOn(progress); // it may have ended before the first look
    return thread.Result();
}
