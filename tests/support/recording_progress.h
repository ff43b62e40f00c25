#pragma once

#include "foundation/threads/thread.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

// Remembers what a task tells.
class RecordingProgress : public LNullTaskProgress {
public:
    void ShowError(std::string_view text) override { m_errors.emplace_back(text); }
    void SetText(std::string_view text, int line) override
    {
        m_texts.push_back(std::to_string(line) + " " + std::string(text));
    }
    void SetProgress(double fraction) override { m_fractions.push_back(fraction); }

    const std::vector<std::string>& Errors() const { return m_errors; }
    const std::vector<std::string>& Texts() const { return m_texts; }
    const std::vector<double>& Fractions() const { return m_fractions; }

private:
    std::vector<std::string> m_errors;
    std::vector<std::string> m_texts;
    std::vector<double> m_fractions;
};

// Something happens as soon as a task gets on.
struct MeanwhileProgress : LNullTaskProgress {
    void SetProgress(double fraction) override
    {
        if (fraction > 0)
            std::exchange(change, [] {})();
    }
    std::function<void()> change = [] {};
};

// Runs a task on a thread of its own, from where it can be cancelled.
class CancellableTask : public LThread {
public:
    explicit CancellableTask(std::function<LTaskResult(LTaskProgress&)> task) : m_task(std::move(task)) { Start(); }
    ~CancellableTask() override { StopAndWait(); }

    // False when the task goes on regardless.
    bool EndsWithin(uint32_t milliseconds)
    {
        RequestStop();
        return Finished().Wait(milliseconds);
    }

    LTaskResult Result()
    {
        StopAndWait();
        return m_result;
    }

private:
    void Run() override { m_result = m_task(*this); }

    std::function<LTaskResult(LTaskProgress&)> m_task;
    LTaskResult m_result = LTaskResult::Done;
};
