#include "foundation/threads/threaded_task.h"

#include "foundation/threads/thread.h"

#include <array>
#include <optional>
#include <string>

namespace {

constexpr uint32_t kReportInterval = 100;

class ThreadedTask : public LThread {
public:
    explicit ThreadedTask(std::function<LTaskResult(LTaskProgress&)> task) : m_task(std::move(task)) {}
    ~ThreadedTask() override { StopAndWait(); }

    LTaskResult Result() const { return m_result; }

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

    // On the caller's thread.
    void PassOn(LTaskProgress& progress)
    {
        std::array<std::optional<std::string>, 2> texts;
        std::optional<double> fraction;
        {
            std::lock_guard guard(m_lock);
            texts.swap(m_texts);
            fraction.swap(m_fraction);
        }
        for (size_t line = 0; line < texts.size(); line++)
            if (texts[line])
                progress.SetText(*texts[line], int(line));
        if (fraction)
            progress.SetProgress(*fraction);
    }

private:
    void Run() override { m_result = m_task(*this); }

    std::function<LTaskResult(LTaskProgress&)> m_task;
    LTaskResult m_result = LTaskResult::Failed;

    LLockObject m_lock; // for what follows
    std::array<std::optional<std::string>, 2> m_texts;
    std::optional<double> m_fraction;
};

} // namespace

LTaskResult LRunThreaded(LTaskProgress& progress, std::function<LTaskResult(LTaskProgress&)> task)
{
    ThreadedTask thread(std::move(task));
    if (!thread.Start())
        return LTaskResult::Failed;
    while (!thread.Finished().IsSet()) {
        if (progress.WaitForSignal(thread.Finished(), kReportInterval) == LWaitResult::Cancelled) {
            thread.RequestStop();
            thread.Finished().Wait(kReportInterval);
        }
        thread.PassOn(progress);
    }
    return thread.Result();
}
