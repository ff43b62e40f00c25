#pragma once

#include "foundation/person.h"
#include "platform/base/loop.h"

// Whoever is asked now, while the program works for them. As long as a task runs, the computer doesn't sleep; while a
// question waits, it may. What took long to prepare would be lost by a logout: until the job with a disc has ended, the
// desktop warns of that.
class StayAwake : public LPerson {
public:
    explicit StayAwake(LPerson* const& person) : m_person(person) {}
    StayAwake(const StayAwake&) = delete;

    bool IsThere() const override { return m_person->IsThere(); }
    int Ask(const LQuestion& question) override { return m_person->Ask(question); }
    LTaskResult Watch(const LLongTask& task) override;
    void TellLeftOut(const std::vector<std::string>& missing, const std::vector<std::string>& not_needed) override
    {
        m_person->TellLeftOut(missing, not_needed);
    }

    void EndJob();

private:
    void Rest();

    LPerson* const& m_person; // another one for each command line
    int m_running = 0;        // tasks, one inside the other
    bool m_has_prepared = false;
    platform::Token m_awake, m_logged_in, m_rest;
};
