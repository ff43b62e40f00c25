#include "media/reader/film_sound.h"

#include "foundation/threads/lock.h"
#include "media/reader/ffmpeg_reader.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/ffmpeg_sound_decoder.h"
#include "sound/levels.h"

#include <algorithm>
#include <cstdlib>
#include <deque>
#include <limits>

namespace {

constexpr int64_t kAhead = 500;         // milliseconds
constexpr int64_t kRunUp = 200;         // what decoders need before a place to give it as reading through does
constexpr int64_t kLargestJitter = 61;  // times are often inexact: a block that differs by less follows without a gap
constexpr int64_t kSmallDrift = 15;     // but not when all blocks do: then single frames make up for it
constexpr int64_t kLargestDrift = 25;   // or, when that is too slow, a gap
constexpr int64_t kLongestWait = 10000; // pictures that are so far ahead tell that there is no sound meanwhile

class FFmpegSoundSource : public LSoundSourceBase {
public:
    FFmpegSoundSource(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film, int selector);

    void Read(float* buffer, int64_t frames) override;
    LSoundTime GetPosition() const override;
    LSoundTime GetLength() const override;
    void Seek(LSoundTime frame) override;
    bool IsPending() const override;

private:
    uint8_t Open(LTaskProgress& progress, int selector);
    void ReadAhead(int64_t frames);
    bool Receive(FFmpegSoundDecoder::Block& block);
    void FeedDecoder();
    void Append(FFmpegSoundDecoder::Block& block);
    void CatchUp(std::vector<float>& samples) const;
    void AppendSilence(int64_t frames);
    bool SeekFile(LSoundTime frame, int64_t step_back);
    int64_t Take(float* buffer, int64_t frames);
    int64_t ToFrames(int64_t milliseconds) const { return LMsToSamples(milliseconds, GetSampleRate()); }

    std::unique_ptr<FFmpegReader> m_film;
    std::unique_ptr<FFmpegSoundDecoder> m_decoder;
    platform::FFmpegPtr<AVPacket> m_packet;

    struct Piece {
        int64_t silence;            // frames before the samples
        std::vector<float> samples; // interleaved
        int64_t used = 0;           // frames of the samples
    };
    std::deque<Piece> m_pieces;
    LSoundTime m_position = 0;
    int64_t m_ahead = 0;      // frames in the pieces
    int64_t m_drift = 0;      // by how much blocks come too late of late; below 0, too early
    int64_t m_behind_end = 0; // frames that were read there: the length doesn't grow with them
    bool m_is_placed = false; // false until the first block has come after a seek: its time is to be kept exactly
    bool m_is_draining = false;
    bool m_has_ended = false;

    mutable LLockObject m_lock;
};

FFmpegSoundSource::FFmpegSoundSource(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film, int selector)
    : LSoundSourceBase(44100, 2, kNoFirmPeak), m_film(std::move(film)), m_packet(platform::FFmpeg().av_packet_alloc())
{
    m_error = Open(progress, selector);
}

// The sound may begin late, or never: then the whole film is read.
uint8_t FFmpegSoundSource::Open(LTaskProgress& progress, int selector)
{
    const AVStream* stream = m_film->FindAudioStream(selector);
    if (!stream)
        return kSoundFailed;
    m_film->Follow(*stream);
    m_decoder = std::make_unique<FFmpegSoundDecoder>(*stream);
    if (m_decoder->GetError() != kSoundHealthy)
        return m_decoder->GetError();

    FFmpegSoundDecoder::Block first;
    while (!Receive(first)) {
        if (m_is_draining || progress.IsCancelled())
            return m_error != kSoundHealthy ? m_error : uint8_t(kSoundCorrupt);
        FeedDecoder();
    }
    SetSampleRate(m_decoder->GetSampleRate());
    SetChannels(m_decoder->GetChannels());
    m_peak = m_decoder->GetPeak();
    Append(first);
    ReadAhead(ToFrames(kAhead));
    return m_error;
}

void FFmpegSoundSource::ReadAhead(int64_t frames)
{
    FFmpegSoundDecoder::Block block;
    while (m_ahead < frames && !m_has_ended) {
        if (Receive(block))
            Append(block);
        else if (m_is_draining)
            m_has_ended = true;
        else
            FeedDecoder();
    }
}

bool FFmpegSoundSource::Receive(FFmpegSoundDecoder::Block& block)
{
    if (!m_decoder->Receive(block)) {
        if (m_decoder->GetError() != kSoundHealthy) { // it takes nothing more
            m_error = m_decoder->GetError();
            m_is_draining = true;
        }
        return false;
    }
    if (block.time && m_film->HasRunUp())
        *block.time += m_decoder->GetDelay();
    return true;
}

void FFmpegSoundSource::FeedDecoder()
{
    switch (m_film->ReadPacket(*m_packet)) {
    case FFmpegReader::Result::Packet:
        m_decoder->Send(m_packet.get());
        break;
    case FFmpegReader::Result::Other:
        if (m_is_placed)
            AppendSilence(ToFrames(m_film->GetReachedTime() - kLongestWait) - m_position - m_ahead);
        break;
    case FFmpegReader::Result::Failed:
        m_error = kSoundUnreadable;
        [[fallthrough]];
    case FFmpegReader::Result::End:
        m_decoder->Send(nullptr);
        m_is_draining = true;
        return;
    }
    platform::FFmpeg().av_packet_unref(m_packet.get());
}

void FFmpegSoundSource::AppendSilence(int64_t frames)
{
    if (frames <= 0)
        return;
    m_pieces.push_back({frames, {}});
    m_ahead += frames;
}

// Cameras for the home have a clock for the sound and another one for the pictures, and some recorders, too. One frame
// more or less in a block isn't heard, least of all where it is like the next one.
void FFmpegSoundSource::CatchUp(std::vector<float>& samples) const
{
    const size_t channels = GetChannels();
    size_t place = 0;
    float least = std::numeric_limits<float>::max();
    for (size_t frame = 0; frame + channels < samples.size(); frame += channels) {
        float step = 0;
        for (size_t i = frame; i < frame + channels; ++i)
            step += std::abs(samples[i + channels] - samples[i]);
        if (step < least) {
            least = step;
            place = frame;
        }
    }
    const auto begin = samples.begin() + ptrdiff_t(place), end = begin + ptrdiff_t(channels);
    const std::vector<float> frame(begin, end);
    if (m_drift > 0)
        samples.insert(end, frame.begin(), frame.end());
    else
        samples.erase(begin, end);
}

// Sound lies where its time says: what is missing before it is silence, what comes too early is left out.
void FFmpegSoundSource::Append(FFmpegSoundDecoder::Block& block)
{
    const int channels = GetChannels();
    const int64_t gap = block.time ? *block.time - (m_position + m_ahead) : 0;
    m_drift += (gap - m_drift) / 16;
    if (!m_is_placed || std::abs(gap) > ToFrames(kLargestJitter) || std::abs(m_drift) > ToFrames(kLargestDrift)) {
        m_drift = 0;
        m_is_placed = false;
        AppendSilence(gap);
        const int64_t early = std::clamp<int64_t>(-gap, 0, int64_t(block.samples.size()) / channels);
        block.samples.erase(block.samples.begin(), block.samples.begin() + early * channels);
    } else if (std::abs(m_drift) > ToFrames(kSmallDrift) && !block.samples.empty()) {
        CatchUp(block.samples);
    }
    if (block.samples.empty())
        return;
    m_is_placed = true;
    m_ahead += int64_t(block.samples.size()) / channels;
    m_pieces.push_back({0, std::move(block.samples)});
}

void FFmpegSoundSource::Read(float* buffer, int64_t frames)
{
    std::lock_guard guard(m_lock);
    int64_t done = 0;
    while (m_error == kSoundHealthy && done < frames) {
        const int64_t taken = Take(buffer + done * GetChannels(), frames - done);
        done += taken;
        if (taken == 0 && m_has_ended)
            break;
        ReadAhead(ToFrames(kAhead));
    }
    std::fill_n(buffer + done * GetChannels(), (frames - done) * GetChannels(), 0.f);
    m_position += frames - done;
    m_behind_end += frames - done;
}

// What is there of the frames wanted, at most one piece. Without a buffer they are left out.
int64_t FFmpegSoundSource::Take(float* buffer, int64_t frames)
{
    if (m_pieces.empty())
        return 0;
    Piece& piece = m_pieces.front();
    const int channels = GetChannels();
    const bool is_silent = piece.silence > 0;
    const int64_t left = is_silent ? piece.silence : int64_t(piece.samples.size()) / channels - piece.used;
    const int64_t count = std::min(frames, left);
    if (buffer && is_silent)
        std::fill_n(buffer, count * channels, 0.f);
    else if (buffer)
        std::copy_n(piece.samples.data() + piece.used * channels, count * channels, buffer);
    (is_silent ? piece.silence : piece.used) += is_silent ? -count : count;
    if (count == left && (!is_silent || piece.samples.empty()))
        m_pieces.pop_front();
    m_ahead -= count;
    m_position += count;
    return count;
}

void FFmpegSoundSource::Seek(LSoundTime frame)
{
    std::lock_guard guard(m_lock);
    if (m_error != kSoundHealthy)
        return;
    frame = std::max<LSoundTime>(frame, 0);
    if (frame >= m_position && frame <= m_position + m_ahead) {
        while (m_position < frame)
            Take(nullptr, frame - m_position);
    } else {
        int64_t step_back = kRunUp;
        while (!SeekFile(frame, step_back) && LSamplesToMs(frame, GetSampleRate()) > step_back)
            step_back = std::max<int64_t>(1000, 2 * step_back);
    }
    ReadAhead(ToFrames(kAhead));
}

// False when the sound that comes from there begins too late for the place sought.
bool FFmpegSoundSource::SeekFile(LSoundTime frame, int64_t step_back)
{
    m_pieces.clear();
    m_ahead = 0;
    m_position = frame;
    m_behind_end = 0;
    m_drift = 0;
    m_is_placed = m_is_draining = m_has_ended = false;
    const int64_t time = std::max<int64_t>(0, LSamplesToMs(frame, GetSampleRate()) - step_back);
    if (!m_film->Seek(time))
        return false;
    m_decoder->Flush();

    FFmpegSoundDecoder::Block first;
    while (!Receive(first)) {
        if (m_is_draining)
            return false;
        FeedDecoder();
    }
    const bool is_before = first.time && *first.time <= frame - ToFrames(kRunUp / 2);
    Append(first);
    return is_before;
}

LSoundTime FFmpegSoundSource::GetPosition() const
{
    std::lock_guard guard(m_lock);
    return m_position;
}

LSoundTime FFmpegSoundSource::GetLength() const
{
    std::lock_guard guard(m_lock);
    return m_position + m_ahead - m_behind_end;
}

bool FFmpegSoundSource::IsPending() const
{
    std::lock_guard guard(m_lock);
    return m_error == kSoundHealthy && !m_has_ended;
}

} // namespace

LSoundSource OpenFilmSound(LTaskProgress& progress, std::unique_ptr<FFmpegReader> film, int selector)
{
    return LSoundSource(std::make_shared<FFmpegSoundSource>(progress, std::move(film), selector));
}
