/*
 * Runs a task on a thread of its own and waits for it, first briefly without a window, then in one
 * where the person can give up. Thread and caller share an Outcome, which lasts until both have
 * let go of it.
 */
#include "foundation/threads/run_or_leave.h"

#include "foundation/threads/detached_thread.h"

#include <utility>

namespace {

struct Outcome {
    LSignalObject is_done;
    LTaskResult result = LTaskResult::Failed;
    std::vector<std::string> errors;
};

class TaskThread : public LThread {
public:
    TaskThread(std::function<LTaskResult(LTaskProgress&)> task, std::shared_ptr<Outcome> outcome)
        : m_task(std::move(task)), m_outcome(std::move(outcome))
    {
    }
    // Waits here because Run uses m_task and m_outcome, which are gone by the time the base
    // destructor runs.
    ~TaskThread() override { StopAndWait(); }

private:
    void ShowError(std::string_view text) override { m_outcome->errors.emplace_back(text); }
    void Run() override
    {
        m_outcome->result = m_task(*this);
        // Comes last: the caller reads the result and the errors without a lock once this is set.
        m_outcome->is_done.Set();
    }

    const std::function<LTaskResult(LTaskProgress&)> m_task;
    const std::shared_ptr<Outcome> m_outcome;
};

} // namespace

LTaskResult LRunOrLeave(LPerson& person, const std::string& title, std::function<LTaskResult(LTaskProgress&)> task)
{
    constexpr uint32_t kAtOnce = 100;
    // Never destroyed, because the list's destructor would wait for a thread that may be held up
    // for ever.
    static auto& threads = *new LDetachedThreadList;
    const auto outcome = std::make_shared<Outcome>();
    // The task is copied, since it is needed again for the window if no thread starts.
    if (!threads.Start(std::make_unique<TaskThread>(task, outcome)))
        return person.Watch({.title = title, .run = task});
    if (!outcome->is_done.Wait(kAtOnce)) {
        const LTaskResult waited =
            person.Watch({.title = title, .run = [&outcome](LTaskProgress& progress) {
                              progress.SetIndeterminate();
                              return LResultOfWait(progress.WaitForSignalForever(outcome->is_done));
                          }});
        if (waited != LTaskResult::Done) {
            threads.RequestStopAll();
            return waited;
        }
    }
    for (const std::string& error : outcome->errors)
        person.Ask({.text = error, .caption = "Orvelle Disc Burning", .kind = LQuestion::Kind::Error});
    return outcome->result;
}
