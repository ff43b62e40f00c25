/*
 * Carries a sound from its source to an output through a queue. ReadAhead, on its own thread,
 * fills m_blocks; the output empties them with take and says how much has been heard, from which
 * m_pieces give the position in the source. Seek and Stop only leave requests under m_lock and
 * wake the reader, which alone touches the source and does so without the lock. News for the
 * player is kept until TakeNews fetches it.
 */
#include "sound/playback.h"

#include "foundation/threads/task_progress.h"
#include "sound/pcm_samples.h"
#include "sound/wait_for_frames.h"

#include <algorithm>
#include <utility>

// The starting place is left as a seek request, so the reader goes there before its first block.
LPlayback::LPlayback(int32_t sample_rate, uint8_t channels, LSoundTime from, LNotifyAddress player)
    : m_sample_rate(sample_rate)
    , m_channels(channels)
    , m_player(std::move(player))
    , m_most_ahead(3 * int64_t(sample_rate))
    , m_seek(from)
    , m_position(from)
    , m_meter(sample_rate, channels)
{
}

bool LPlayback::IsInterrupted()
{
    std::lock_guard guard(m_lock);
    return m_stops || m_seek;
}

void LPlayback::ReadAhead(LSoundSource& source)
{
    // Lets a seek or a stop break off the wait for a slow source. IsInterrupted takes the lock
    // itself, so it must not be held during that wait.
    struct : LNullTaskProgress {
        bool IsCancelled() override { return playback->IsInterrupted(); }
        LPlayback* playback;
    } interruption;
    interruption.playback = this;
    const int64_t step = std::clamp(m_sample_rate / 30, 1, 8192);

    std::unique_lock guard(m_lock);
    while (!m_stops) {
        // The request is cleared before the lock is released. Another Seek made meanwhile sets it
        // again and is seen in the next round.
        if (const auto position = std::exchange(m_seek, std::nullopt)) {
            guard.unlock();
            source->Seek(*position);
            guard.lock();
        } else if (m_is_all_read || m_frames_ahead >= m_most_ahead) {
            // Reading pauses at three seconds and resumes below three quarters of them, so the
            // thread isn't woken for every little bit: at 44100 Hz, at 132300 frames and below
            // 99225.
            m_changed.wait(guard, [&] { return m_stops || m_seek || (!m_is_all_read && IsLow()); });
        } else {
            guard.unlock();
            const int64_t frames = LWaitForFrames(interruption, source, step);
            Block block = {source->GetPosition(), std::vector<float>(frames * m_channels)};
            if (frames > 0)
                source->Read(block.samples.data(), frames);
            guard.lock();
            // The block belongs to the old place and must not get into the queue that Seek has
            // emptied.
            if (m_stops || m_seek)
                continue;
            m_is_all_read = frames == 0;
            m_frames_ahead += frames;
            if (frames > 0)
                m_blocks.push_back(std::move(block));
        }
    }
    guard.unlock();
    // The source is let go before m_has_stopped is set, because Stop's caller takes that for the
    // sign that it is free.
    source.Reset();
    guard.lock();
    m_has_stopped = true;
    m_changed.notify_all();
}

void LPlayback::Seek(LSoundTime position, platform::SoundOutput& output)
{
    std::lock_guard guard(m_lock);
    m_seek = m_position = position;
    m_is_all_read = false;
    m_blocks.clear();
    m_frames_ahead = 0;
    // Without its pieces, what the output took before the jump can't move the position back.
    m_pieces.clear();
    if (m_state == State::Ended)
        m_state = State::Playing;
    output.discard(); // before the new place can be taken
    m_changed.notify_all();
}

bool LPlayback::Stop(std::chrono::milliseconds longest_wait)
{
    std::unique_lock guard(m_lock);
    m_stops = true;
    m_changed.notify_all();
    return m_changed.wait_for(guard, longest_wait, [this] { return m_has_stopped; });
}

LPlayback::News LPlayback::TakeNews()
{
    std::lock_guard guard(m_lock);
    m_player_knows = false;
    return {m_state, std::exchange(m_levels, std::nullopt)};
}

// Call it with the lock held. Further news sends no second notice until TakeNews has fetched the
// first.
void LPlayback::TellPlayer()
{
    if (!std::exchange(m_player_knows, true))
        LPostQueuedNotifyCode(m_player, 0);
}

LSoundTime LPlayback::PositionAt(int64_t heard)
{
    std::lock_guard guard(m_lock);
    SetPosition(heard);
    return m_position;
}

// Needs the lock. With a piece of 400 frames that starts at 1000 and has position 5000, 1100 heard
// frames give 5100. 1500 give 5400, and the piece is dropped; during silence the position stays
// there.
void LPlayback::SetPosition(int64_t heard)
{
    while (!m_pieces.empty() && heard >= m_pieces.front().start) {
        const Piece& piece = m_pieces.front();
        const int64_t heard_of_it = std::min(heard - piece.start, piece.frames);
        m_position = piece.position + heard_of_it;
        if (heard_of_it < piece.frames)
            break;
        m_pieces.pop_front();
    }
}

// From the first block; how many frames it had.
int64_t LPlayback::TakeFromBlock(float* samples, int64_t frames)
{
    Block& block = m_blocks.front();
    const LSoundTime position = block.position + block.taken;
    const int64_t there = int64_t(block.samples.size()) / m_channels - block.taken;
    const int64_t count = std::min(frames, there);
    std::copy_n(&block.samples[block.taken * m_channels], count * m_channels, samples);
    block.taken += count;
    if (count == there)
        m_blocks.pop_front();
    m_frames_ahead -= count;

    // A piece grows while both the output's count and the source's position go on without a gap,
    // so small takes don't pile up pieces.
    Piece* const last = m_pieces.empty() ? nullptr : &m_pieces.back();
    if (last && last->start + last->frames == m_frames_taken && last->position + last->frames == position)
        last->frames += count;
    else
        m_pieces.push_back({m_frames_taken, position, count});
    return count;
}

void LPlayback::take(int32_t* samples, size_t frames, int64_t heard)
{
    // Starts out as zeros: what the blocks can't fill is silence.
    std::vector<float> sound(frames * m_channels);
    std::lock_guard guard(m_lock);
    SetPosition(heard);
    // The end is reported only once the last piece has been heard, not when it is handed over.
    if (m_is_all_read && m_blocks.empty() && m_pieces.empty() && m_state == State::Playing) {
        m_state = State::Ended;
        TellPlayer();
    }
    int64_t missing = int64_t(frames);
    for (float* next = sound.data(); missing > 0 && !m_blocks.empty();) {
        const int64_t count = TakeFromBlock(next, missing);
        next += count * m_channels;
        // Counted after TakeFromBlock, which uses the old number as the start of its piece.
        m_frames_taken += count;
        missing -= count;
    }
    // Silence counts too, since the output counts it among the heard frames. The next piece then
    // starts later.
    m_frames_taken += missing;
    if (IsLow())
        m_changed.notify_all();

    LConvertFloatToInt32(samples, sound.data(), sound.size());
    if (m_meter.Add(sound.data(), int64_t(frames))) {
        m_levels = m_meter.Levels();
        TellPlayer();
    }
}

void LPlayback::outputFailed()
{
    std::lock_guard guard(m_lock);
    // An output that has taken frames was working and got lost; otherwise there was none to begin
    // with.
    m_state = m_frames_taken > 0 ? State::Lost : State::NoDevice;
    TellPlayer();
}
