#pragma once

#include "foundation/person.h"
#include "support/recording_progress.h"

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

// Sits at the window, answers each question as it says, and may cancel what it sees.
class Viewer : public LPerson {
public:
    static constexpr int kReturn = -2; // the answer of whoever presses it without reading

    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        questions.push_back(question.caption);
        const auto found = answers.find(question.caption);
        const int answer = found == answers.end() ? 0 : found->second();
        return answer == kReturn ? question.by_return : answer;
    }
    LTaskResult Watch(const LLongTask& task) override
    {
        struct : RecordingProgress {
            void SetText(std::string_view text, int) override
            {
                is_cancelled |= text == viewer->stop_at;
                if (const auto found = viewer->meanwhile.find(std::string(text)); found != viewer->meanwhile.end())
                    found->second();
            }
            bool IsCancelled() override { return is_cancelled; }
            bool Wait(uint32_t milliseconds) override { return is_cancelled || RecordingProgress::Wait(milliseconds); }
            LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override
            {
                return is_cancelled ? LWaitResult::Cancelled : RecordingProgress::WaitForSignal(signal, milliseconds);
            }
            Viewer* viewer;
            bool is_cancelled = false;
        } progress;
        progress.viewer = this;
        tasks.push_back(task.title);
        if (const auto found = before.find(task.title); found != before.end())
            std::exchange(found->second, [] {})();
        return task.run(progress);
    }
    void TellLeftOut(const std::vector<std::string>&, const std::vector<std::string>&) override {}

    std::map<std::string, std::function<int()>> answers; // by the caption; otherwise the first button is pressed
    std::string stop_at = "?";
    std::map<std::string, std::function<void()>> before;    // what happens just before this window opens first
    std::map<std::string, std::function<void()>> meanwhile; // what happens when the window shows this text
    std::vector<std::string> questions, tasks;
};
