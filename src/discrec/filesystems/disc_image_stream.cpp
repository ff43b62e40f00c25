#include "discrec/filesystems/disc_image_stream.h"

#include <utility>

DiscImageStream::DiscImageStream(std::function<void(ImageOutput&)> write)
    : m_write(std::move(write)), m_buffer(std::make_unique_for_overwrite<char[]>(kPartSize * kPartCount))
{
    m_can_fill.Set();
    m_is_started = Start();
}

void DiscImageStream::Run()
{
    m_write(*this);
    if (m_filled > 0)
        HandOver();
    std::lock_guard guard(m_lock);
    m_is_complete = true;
    m_can_take.Set();
}

std::span<char> DiscImageStream::Room()
{
    if (m_filled == 0 && WaitForSignalForever(m_can_fill) != LWaitResult::Ready)
        return {};
    // Only this thread adds to the ready parts, and taking one moves both numbers: their sum stays.
    std::lock_guard guard(m_lock);
    const size_t part = (m_first_ready + m_ready_count) % kPartCount;
    return {m_buffer.get() + part * kPartSize + m_filled, kPartSize - m_filled};
}

void DiscImageStream::Advance(size_t byte_count)
{
    m_position += byte_count;
    m_filled += byte_count;
    if (m_filled == kPartSize)
        HandOver();
}

void DiscImageStream::HandOver()
{
    std::lock_guard guard(m_lock);
    m_sizes[(m_first_ready + m_ready_count) % kPartCount] = m_filled;
    m_filled = 0;
    if (m_ready_count++ == 0)
        m_can_take.Set();
    if (m_ready_count + m_is_with_taker == kPartCount)
        m_can_fill.Reset();
}

LTaskResult DiscImageStream::Next(LTaskProgress& progress, std::span<const char>& part)
{
    part = {};
    if (!m_is_started)
        return LTaskResult::Failed;
    {
        std::lock_guard guard(m_lock);
        if (m_ready_count + m_is_with_taker == kPartCount && m_is_with_taker)
            m_can_fill.Set();
        m_is_with_taker = false;
    }
    if (progress.WaitForSignalForever(m_can_take) != LWaitResult::Ready)
        return LTaskResult::Cancelled;

    std::lock_guard guard(m_lock);
    if (m_ready_count == 0)
        return LTaskResult::Done;
    part = {m_buffer.get() + m_first_ready * kPartSize, m_sizes[m_first_ready]};
    m_first_ready = (m_first_ready + 1) % kPartCount;
    --m_ready_count;
    m_is_with_taker = true;
    if (m_ready_count == 0 && !m_is_complete)
        m_can_take.Reset();
    return LTaskResult::Done;
}

bool DiscImageStream::Finish(LTaskProgress& progress)
{
    constexpr uint32_t kPatience = 5000;
    if (IsRunning()) {
        // Behind the last part there may still be empty files to look at.
        progress.WaitForSignal(m_can_take, kPatience);
        RequestStop();
        if (progress.WaitForSignal(Finished(), kPatience) != LWaitResult::Ready)
            return false;
    }
    StopAndWait();
    return true;
}
