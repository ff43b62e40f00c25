/*
 * Plays a song by rendering it with a synthesizer, which gets the song as the bytes of a MIDI
 * file. A read brings the synthesizer to the wanted place, renders from there and fades out the
 * end. Reads that follow one another go on with the same synthesizer, while a jump builds a new
 * one. The length is the time of the last event until LetRingOut moves it to where silence begins.
 */
#include "sound/midi/midi_source.h"

#include "platform/audio/synthesizer.h"
#include "sound/levels.h"
#include "sound/midi/midi_sequence.h"
#include "sound/seekable_source.h"

#include <algorithm>
#include <atomic>
#include <optional>

namespace {

constexpr int32_t kSampleRate = 44'100;
constexpr float kPeak = 16;

// Many songs may be opened at once, and each synthesizer loads the sound font: one is tried for all of them.
bool HasSynthesizer()
{
    // Only success is remembered: after a failure the next caller tries again.
    static std::atomic<bool> has_one = false;
    if (!has_one)
        has_one = platform::Synthesizer("", kSampleRate, 0).IsOpen();
    return has_one;
}

class LMidiRenderSource : public LSeekableSource {
public:
    explicit LMidiRenderSource(const LMidiSequence& song)
        : LSeekableSource(kSampleRate, 2, kPeak)
        , m_file(song.Save())
        , m_division(song.division)
        , m_tempos(song.tempos)
        , m_last_tick(song.GetLastTick())
        , m_length(TimeOf(m_last_tick))
    {
        if (!HasSynthesizer())
            m_error = kSoundNoCodec;
    }

    LSoundTime GetLength() const override { return m_length; }
    void LetRingOut() override { m_length = FindSilence(); }

private:
    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override
    {
        if (StandAt(place)) {
            Render(out, frames);
            FadeOut(place, frames, out);
        } else {
            // Without a synthesizer the frames are silent but still count as read, and m_error
            // tells why.
            std::fill_n(out, 2 * frames, 0.f);
        }
        return frames;
    }

    // Behind the last event. What was struck long before it has faded away.
    LSoundTime FindSilence()
    {
        constexpr LSoundTime kBefore = 10 * kSampleRate, kLongest = 3 * kSampleRate, kBlock = kSampleRate / 100;
        constexpr float kHeard = 0.001f;
        const LSoundTime end = TimeOf(m_last_tick);
        LSoundTime silence = end;
        float block[2 * kBlock];
        if (StandAt(std::max<LSoundTime>(end - kBefore, 0)))
            while (m_next < end + kLongest) {
                Render(block, kBlock);
                // Takes the end of the latest block that is still heard, so a quiet gap between
                // two sounds doesn't end the song early.
                if (m_next > end && LGetPeakLevel(block, kBlock, 2) > kHeard)
                    silence = m_next;
            }
        return silence;
    }

    // It ends with its last event, or where it has been left to ring for long enough: mostly something still sounds.
    void FadeOut(LSoundTime place, int64_t frames, float* out) const
    {
        constexpr LSoundTime kDuration = kSampleRate / 20;
        // The last 2205 frames fall to 0 in a line. With a length of 44,100 and a place of 41,000,
        // i starts at 895, where the volume is 2205 / 2205 = 1.
        for (int64_t i = std::max<int64_t>(m_length - kDuration - place, 0); i < frames; i++) {
            const float volume = float(m_length - place - i) / kDuration;
            out[2 * i] *= volume;
            out[2 * i + 1] *= volume;
        }
    }

    LSoundTime TimeOf(int32_t tick) const
    {
        return LMsToSamples(LMidiTicksToMs(tick, m_division, m_tempos), kSampleRate);
    }

    // The last tick that isn't beyond a place.
    int32_t TickAt(LSoundTime frame) const
    {
        int32_t tick = 0;
        // Tries steps from 2^30 down to 1 and keeps those that stay within the song and the place,
        // which relies on time not falling as ticks grow. Subtracting the step from the last tick
        // keeps tick + step from overflowing.
        for (int32_t step = 1 << 30; step > 0; step /= 2)
            if (tick <= m_last_tick - step && TimeOf(tick + step) <= frame)
                tick += step;
        return tick;
    }

    // Takes the synthesizer to a place. False without one.
    bool StandAt(LSoundTime frame)
    {
        if (m_synthesizer && m_next == frame)
            return true;
        const int32_t tick = TickAt(frame);
        m_synthesizer.emplace(m_file, kSampleRate, tick);
        if (!m_synthesizer->IsOpen()) {
            m_synthesizer.reset();
            m_error = kSoundNoCodec;
            return false;
        }
        m_next = TimeOf(tick);
        constexpr LSoundTime kBlock = 512;
        float unheard[2 * kBlock];
        // The synthesizer can only start at a tick, and one may last long: about 459 frames at 48
        // ticks and 500,000 microseconds to a quarter note. The frames up to the place are
        // rendered and dropped.
        while (m_next < frame)
            Render(unheard, std::min(kBlock, frame - m_next));
        return true;
    }

    void Render(float* buffer, int64_t frames)
    {
        m_synthesizer->render(buffer, int(frames));
        m_next += frames;
    }

    const std::string m_file;
    const int32_t m_division;
    const std::vector<LMidiTempoEvent> m_tempos;
    const int32_t m_last_tick;
    // Must stay declared behind the division, the tempos and the last tick, since the constructor
    // computes it from them through TimeOf.
    LSoundTime m_length;
    std::optional<platform::Synthesizer> m_synthesizer;
    LSoundTime m_next = 0; // what it plays next
};

} // namespace

LSoundSource LOpenMidiFileSource(const std::string& path, LTaskProgress& progress)
{
    LMidiSequence song;
    if (song.LoadFile(progress, path) != LTaskResult::Done)
        return LSoundSource(kSoundFailed);
    return LSoundSource(std::make_shared<LMidiRenderSource>(song));
}
