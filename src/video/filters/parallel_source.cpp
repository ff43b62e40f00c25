/*
 * Runs a film and the picture filters behind it ahead of whoever reads, passing frames through one
 * ordered list. The reading thread appends jobs, the changing threads work on them in place, and
 * the caller takes the front one once it is ready. The first read or peek starts the threads; a
 * seek stops them and empties the list. The lock guards the list and its flags, but error,
 * duration and thread list belong to the caller's side alone, so calls must come one at a time.
 */
#include "video/filters/parallel_source.h"

#include "foundation/threads/thread.h"
#include "foundation/threads/time_limit.h"
#include "video/filters/video_filter.h"

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <thread>
#include <vector>

namespace {

class Helper : public LThread {
public:
    explicit Helper(std::function<void(LTaskProgress&)> work) : m_work(std::move(work)) {}
    // Waits here and not in the base class, because Run uses m_work, which is gone by the time the
    // base is destroyed.
    ~Helper() override { StopAndWait(); }

private:
    void Run() override { m_work(*this); }

    const std::function<void(LTaskProgress&)> m_work;
};

// A frame on its way. Its time is known before the picture is ready.
struct Job {
    LVideoFrame frame;
    // A copy, so that a peek needn't touch the frame while another thread changes it.
    int64_t time = 0;
    enum { Read, BeingChanged, Ready } state = Read;
    LVideoError error = kVideoHealthy;
};

class LParallelSource : public LVideoSourceBase {
public:
    explicit LParallelSource(const LVideoSource& source) : m_source(source), m_film(source)
    {
        m_description = source->GetDescription();
        m_duration = source->GetDuration();
        // Walks from the last filter back to the first source that is no picture filter. Each one
        // found goes to the front, so m_steps ends up in the order in which the pictures pass.
        while (const auto* filter = dynamic_cast<const LPictureFilter*>(m_film.operator->())) {
            m_steps.insert(m_steps.begin(), filter);
            m_film = filter->GetUpstream();
        }
    }
    ~LParallelSource() override { Stop(); }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        if (!WaitForFirst(progress, wait_milliseconds, true))
            return false;
        std::lock_guard guard(m_lock);
        if (m_jobs.empty())
            return false;
        m_error = m_jobs.front().error;
        frame.MoveFrom(m_jobs.front().frame);
        m_jobs.pop_front();
        m_has_room.notify_one();
        return m_error == kVideoHealthy;
    }

    bool Seek(int64_t time) override
    {
        // No thread may still read when the whole chain is told to seek.
        Stop();
        return m_source->Seek(time);
    }

    bool CanPeek() const override { return true; }
    std::optional<int64_t> PeekNextTime(LTaskProgress& progress, uint32_t wait_milliseconds) override
    {
        if (!WaitForFirst(progress, wait_milliseconds, false))
            return std::nullopt;
        std::lock_guard guard(m_lock);
        return m_jobs.empty() ? m_duration : m_jobs.front().time;
    }

private:
    // With large pictures fewer of them wait: their memory counts.
    size_t GetQueueLength() const
    {
        constexpr size_t kMemory = 48 << 20;
        // Pictures of 8 MiB make 48 / 8 = 6 places; 24 MiB would make 2, which is raised to 4. A
        // format without a size counts as one byte, which avoids a division by zero.
        const size_t picture = std::max<size_t>(m_film->GetFormat().GetByteSize(), 1);
        return std::clamp<size_t>(kMemory / picture, 4, 16);
    }

    // Threads start with the first frame that somebody wants. False when the system gives none.
    bool Start()
    {
        // Threads that have run to the end of the film stay in the list, so nothing restarts until
        // Stop has cleared it.
        if (!m_threads.empty())
            return true;
        m_stopping = m_at_end = false;
        const unsigned processors = std::max(1u, std::thread::hardware_concurrency());
        const size_t changers = m_steps.empty() ? 0 : std::clamp(processors / 2, 1u, 4u);
        m_threads.emplace_back([this](LTaskProgress& progress) { ReadFilm(progress); });
        while (m_threads.size() <= changers)
            m_threads.emplace_back([this](LTaskProgress&) { ChangePictures(); });
        for (Helper& thread : m_threads) {
            if (!thread.Start()) {
                Stop();
                m_error = kVideoFilterFailed;
                return false;
            }
        }
        return true;
    }

    void Stop()
    {
        {
            // Set under the lock, or a thread that has just checked its condition and is about to
            // sleep would miss the wake-up.
            std::lock_guard guard(m_lock);
            m_stopping = true;
        }
        m_has_room.notify_all();
        m_has_work.notify_all();
        // All are asked first, so that they wind down side by side. Clearing the list then waits
        // for each, and the jobs may go only after that, since a changing thread keeps an iterator
        // into them.
        for (Helper& thread : m_threads)
            thread.RequestStop();
        m_threads.clear();
        m_jobs.clear();
    }

    void ReadFilm(LTaskProgress& progress)
    {
        const size_t queue_length = GetQueueLength();
        while (true) {
            // The node is made and filled without the lock, as reading may take long; splicing
            // only relinks it.
            std::list<Job> next(1);
            Job& job = next.front();
            const bool came = m_film->ReadFrame(progress, job.frame, kNoTimeLimit);
            job.time = job.frame.GetTime();
            job.state = m_steps.empty() ? Job::Ready : Job::Read;
            std::unique_lock guard(m_lock);
            if (came)
                m_jobs.splice(m_jobs.end(), next);
            else
                m_at_end = true;
            if (m_jobs.size() == 1 || m_at_end)
                m_front_changed.Set();
            m_at_end ? m_has_work.notify_all() : m_has_work.notify_one();
            m_has_room.wait(guard, [&] { return m_stopping || m_jobs.size() < queue_length; });
            if (m_stopping || m_at_end)
                return;
        }
    }

    void ChangePictures()
    {
        std::unique_lock guard(m_lock);
        while (true) {
            std::list<Job>::iterator job;
            m_has_work.wait(guard, [&] {
                job = std::ranges::find(m_jobs, Job::Read, &Job::state);
                return m_stopping || m_at_end || job != m_jobs.end();
            });
            // At the end of the film the jobs still waiting are worked off before the thread
            // leaves; on a stop they are left.
            if (m_stopping || job == m_jobs.end())
                return;
            job->state = Job::BeingChanged;
            // The iterator stays good without the lock: other nodes may come and go, but ReadFrame
            // takes a job only when it is Ready, and Stop waits for this thread before it clears
            // the list.
            guard.unlock();
            for (const LPictureFilter* step : m_steps) {
                if (job->error == kVideoHealthy)
                    job->error = step->Change(job->frame);
            }
            guard.lock();
            job->state = Job::Ready;
            // A job further back needs no signal: its state is looked at when it gets to the
            // front.
            if (job == m_jobs.begin())
                m_front_changed.Set();
        }
    }

    // Waits for the next frame, or only for its time. True at the end of the film, too: then there is none.
    bool WaitForFirst(LTaskProgress& progress, uint32_t milliseconds, bool until_ready)
    {
        if (m_error != kVideoHealthy || !Start())
            return false;
        const LTimeLimit limit(milliseconds);
        while (true) {
            {
                std::lock_guard guard(m_lock);
                if (!m_jobs.empty() && (!until_ready || m_jobs.front().state == Job::Ready))
                    return true;
                if (m_jobs.empty() && m_at_end)
                    return TakeOverEnd();
                // Reset under the lock that the threads hold when they set it, so no change after
                // the check above gets lost.
                m_front_changed.Reset();
            }
            if (progress.WaitForSignal(m_front_changed, limit.Remaining()) != LWaitResult::Ready)
                return false;
        }
    }

    // Nobody else uses the film any more.
    bool TakeOverEnd()
    {
        m_duration = m_film->GetDuration();
        m_error = m_film->GetError();
        m_failure_reason = m_film->GetFailureReason();
        return m_error == kVideoHealthy;
    }

    // Keeps the filters alive to which m_steps has plain pointers, since m_film holds only what
    // comes before them.
    const LVideoSource m_source;
    LVideoSource m_film; // what comes before the picture filters
    std::vector<const LPictureFilter*> m_steps;

    std::mutex m_lock; // for what follows
    std::condition_variable m_has_room; // for the thread that reads
    std::condition_variable m_has_work; // for those that change pictures, or the film is over
    LSignalObject m_front_changed;
    std::list<Job> m_jobs; // in the order of the film
    bool m_at_end = false;
    bool m_stopping = false;

    std::list<Helper> m_threads; // the last member: they use all others
};

} // namespace

LVideoSource MakeParallelSource(const LVideoSource& source)
{
    return source.IsValid() ? LMakeVideoSource<LParallelSource>(source) : source;
}
