#pragma once

#include "authoring/movie_manager.h"
#include "foundation/threads/task_progress.h"

#include <algorithm>

// A step of a disc that is made: all steps move one bar, each by its share of the work, and show their own texts.
class StepProgress : public LSubTaskProgress {
public:
    using LSubTaskProgress::LSubTaskProgress;
    void SetText(std::string_view text, int line) override { m_inner.SetText(text, line); }
};

// Hands each step its part of the bar. Work is measured in milliseconds of film.
class DiscSteps {
public:
    DiscSteps(LTaskProgress& progress, double whole_work) : m_progress(progress), m_whole_work(whole_work) {}

    StepProgress Begin(double work)
    {
        const double before = std::exchange(m_done_work, m_done_work + work);
        return StepProgress(m_progress, before / m_whole_work, work / m_whole_work);
    }

private:
    LTaskProgress& m_progress;
    const double m_whole_work;
    double m_done_work = 0;
};

inline double FindFilmWork(const TitleItem& film)
{
    return double(std::max<int64_t>(film.clip.duration, 1000));
}

inline double FindFilmWork(const AuthoringItem& title)
{
    double work = 0;
    for (const TitleItem& film : title.items)
        work += FindFilmWork(film);
    return work;
}

inline double FindMenuWork(const AuthoringItem& title)
{
    constexpr double kPage = 10'000;
    return kPage * double(title.pages.size());
}
