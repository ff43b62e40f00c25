#pragma once

#include "foundation/texts/format.h"
#include "foundation/threads/signal.h"

#include <string_view>

enum class LWaitResult { Ready, Cancelled, TimedOut };

// How a long task ended. The numbers also serve as they are where a result travels as an int.
enum class LTaskResult { Done, Cancelled, Failed };

// Of a task that cannot go on without what it waited for.
constexpr LTaskResult LResultOfWait(LWaitResult wait)
{
    return wait == LWaitResult::Ready       ? LTaskResult::Done
           : wait == LWaitResult::Cancelled ? LTaskResult::Cancelled
                                            : LTaskResult::Failed;
}

// What every long task receives first: has it been cancelled, wait without missing that, and tell how far it is.
// The task does not know whether a thread, a progress window or nobody is listening.
class LTaskProgress {
public:
    virtual ~LTaskProgress() = default;

    virtual bool IsCancelled() = 0;
    virtual bool Wait(uint32_t milliseconds) = 0; // true when cancelled, before or meanwhile
    virtual LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) = 0;
    virtual LWaitResult WaitForPollSet(LPollSet& set, uint32_t milliseconds) = 0;

    virtual bool WaitForCancel() { return Wait(kNoTimeLimit); }
    virtual LWaitResult WaitForSignalForever(const LSignalObject& signal)
    {
        return WaitForSignal(signal, kNoTimeLimit);
    }
    virtual LWaitResult WaitForPollSetForever(LPollSet& set) { return WaitForPollSet(set, kNoTimeLimit); }

    virtual void ShowError(std::string_view) {}
    virtual void SetText(std::string_view, int /* line: 0 what is done, 1 the detail below it */) {}
    virtual void SetProgress(double /* 0 to 1 */) {}
    virtual void SetIndeterminate() {}
    virtual void SetDeterminate() {}

    template<class... Arguments>
    void ShowErrorF(std::string_view format, const Arguments&... arguments)
    {
        ShowError(LFormat(format, arguments...));
    }
    template<class... Arguments>
    void SetTextF(int line, std::string_view format, const Arguments&... arguments)
    {
        SetText(LFormat(format, arguments...), line);
    }
};

// Never cancelled, shows nothing.
class LNullTaskProgress : public LTaskProgress {
public:
    bool IsCancelled() override { return false; }
    bool Wait(uint32_t milliseconds) override;
    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override;
    LWaitResult WaitForPollSet(LPollSet& set, uint32_t milliseconds) override;
};

// Hands every call to another progress object.
class LForwardingTaskProgress : public LTaskProgress {
public:
    explicit LForwardingTaskProgress(LTaskProgress& inner) : m_inner(inner) {}

    bool IsCancelled() override { return m_inner.IsCancelled(); }
    bool Wait(uint32_t milliseconds) override { return m_inner.Wait(milliseconds); }
    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override
    {
        return m_inner.WaitForSignal(signal, milliseconds);
    }
    LWaitResult WaitForPollSet(LPollSet& set, uint32_t milliseconds) override
    {
        return m_inner.WaitForPollSet(set, milliseconds);
    }
    void ShowError(std::string_view text) override { m_inner.ShowError(text); }
    void SetText(std::string_view text, int line) override { m_inner.SetText(text, line); }
    void SetProgress(double fraction) override { m_inner.SetProgress(fraction); }
    void SetIndeterminate() override { m_inner.SetIndeterminate(); }
    void SetDeterminate() override { m_inner.SetDeterminate(); }

protected:
    LTaskProgress& m_inner;
};

// A part of a larger task: its progress from 0 to 1 covers `scale` of the whole, from `offset` on, and its text is the
// detail below the whole task's.
class LSubTaskProgress : public LForwardingTaskProgress {
public:
    LSubTaskProgress(LTaskProgress& parent, double offset, double scale)
        : LForwardingTaskProgress(parent), m_offset(offset), m_scale(scale)
    {
    }

    void SetText(std::string_view text, int line) override { m_inner.SetText(text, line + 1); }
    void SetProgress(double fraction) override { m_inner.SetProgress(m_offset + fraction * m_scale); }
    void SetIndeterminate() override {}
    void SetDeterminate() override {}

private:
    double m_offset;
    double m_scale;
};
