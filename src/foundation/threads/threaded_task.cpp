/*
 * Keeps a caller's progress alive while a task blocks on another thread. The task reports to a
 * ThreadedTask, which stores the reports under its lock; on the caller's thread Watch waits for
 * the end or for 100 ms, and PassOn hands over what has gathered, so the caller's progress is used
 * only on the caller's thread. A cancel seen there becomes a RequestStop for the task.
 */
#include "foundation/threads/threaded_task.h"

#include "foundation/threads/detached_thread.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace {

constexpr uint32_t kReportInterval = 100;

class ThreadedTask : public LThread {
public:
    explicit ThreadedTask(std::function<LTaskResult(LTaskProgress&)> task) : m_task(std::move(task)) {}
    // Run uses m_task and m_result, so the thread has to end before they are destroyed; the base's
    // destructor would come too late.
    ~ThreadedTask() override { StopAndWait(); }

    LTaskResult Result() const { return m_result; }

    // Errors and texts queue up and are all passed on. Of the progress only the last value counts:
    // 0.1, 0.2 and 0.3 within one interval arrive as 0.3.
    void ShowError(std::string_view text) override
    {
        std::lock_guard guard(m_lock);
        m_errors.emplace_back(text);
    }
    void SetText(std::string_view text, int line) override
    {
        std::lock_guard guard(m_lock);
        m_texts.emplace_back(line, text);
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

    // On the caller's thread: a look at the task. False once it is to stop.
    bool Watch(LTaskProgress& progress)
    {
        const LWaitResult wait = progress.WaitForSignal(Finished(), kReportInterval);
        PassOn(progress);
        return wait != LWaitResult::Cancelled;
    }

    void PassOn(LTaskProgress& progress)
    {
        std::vector<std::pair<int, std::string>> texts;
        std::optional<bool> is_determinate;
        std::optional<double> fraction;
        std::vector<std::string> errors;
        {
            // Swapping with empty locals takes each report once and keeps the lock short: the
            // calls to progress below may be slow, and the task would wait for them at its next
            // report.
            std::lock_guard guard(m_lock);
            texts.swap(m_texts);
            is_determinate.swap(m_is_determinate);
            fraction.swap(m_fraction);
            errors.swap(m_errors);
        }
        for (const auto& [line, text] : texts)
            progress.SetText(text, line);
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
    std::vector<std::pair<int, std::string>> m_texts;
    std::optional<bool> m_is_determinate;
    std::optional<double> m_fraction;
    std::vector<std::string> m_errors;
};

} // namespace

LTaskResult LRunThreaded(LTaskProgress& progress, std::function<LTaskResult(LTaskProgress&)> task)
{
    // Copied, not moved: the task is needed again below when no thread starts.
    ThreadedTask thread(task);
    if (!thread.Start())
        return task(progress);
    while (!thread.Finished().IsSet())
        if (!thread.Watch(progress)) {
            thread.RequestStop();
            progress.SetText("Waiting for the process to stop", 0);
            // Watch can return at once when progress is cancelled; this wait keeps the loop from
            // spinning until the task ends.
            thread.Finished().Wait(kReportInterval);
        }
    // Joins, so that m_result is complete when Result reads it without a lock.
    thread.StopAndWait();
    thread.PassOn(progress); // it may have ended before the first look
    return thread.Result();
}

LTaskResult LRunOrLeave(LTaskProgress& progress, std::function<LTaskResult(LTaskProgress&)> task)
{
    constexpr uint32_t kTimeToCleanUp = 1000;
    const LLeavableThread<ThreadedTask> thread(new ThreadedTask(task));
    if (!thread->Start())
        return task(progress);
    while (!thread->Finished().IsSet())
        if (!thread->Watch(progress)) {
            thread->RequestStop();
            thread->Finished().Wait(kTimeToCleanUp);
            // Cancelled, whatever the task returned in that second.
            return LTaskResult::Cancelled;
        }
    thread->StopAndWait();
    thread->PassOn(progress);
    return thread->Result();
}
