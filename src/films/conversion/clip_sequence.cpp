#include "films/conversion/clip_sequence.h"

#include "films/conversion/film_sound.h"
#include "foundation/texts/format.h"
#include "foundation/threads/listening_progress.h"
#include "foundation/threads/threaded_task.h"
#include "media/reader/open_media.h"
#include "sound/wait_for_frames.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <list>
#include <mutex>
#include <optional>

namespace {

constexpr int64_t kBlock = 8192; // frames of sound that are read at once

LMediaSources Open(LTaskProgress& progress, const TitleClip& clip)
{
    LMediaSources sources = clip.sources;
    if (!sources.video.IsValid())
        OpenMediaSources(progress, clip.path, sources.video, sources.sound);
    return sources;
}

// Not for the film's own sake: the disc would be silent where the film isn't.
bool LacksItsSound(const LMediaSources& sources)
{
    const uint8_t error = sources.sound->GetError();
    return error == kSoundUnreadable || error == kSoundNoMemory;
}

// The films before it may have been encoded for hours, in which it was moved, or its stick pulled out.
std::string DescribeNoFilm(const std::string& path)
{
    const int error = FileState(path).error;
    return error ? LFormat("The file \"%s\" could not be read: %s.", path, strerror(error))
                 : "This does not appear to be a valid video file: " + path;
}

// The sound of a film. Times are milliseconds of the film.
class ClipSound {
public:
    ClipSound(const LSoundSource& source, int32_t sample_rate, uint8_t channels)
        : m_has_sound(source->GetError() == kSoundHealthy)
        , m_is_over(!m_has_sound)
        , m_sample_rate(sample_rate)
        , m_channels(channels)
    {
        if (m_has_sound)
            m_source = LConvertFilmSound(source, sample_rate, channels);
    }

    // How far the sound goes, as long as that is before the given time.
    int64_t FindEnd(int64_t time)
    {
        ReadUntil(LMsToSamples(time, m_sample_rate));
        return LSamplesToMs(m_frames_read, m_sample_rate);
    }

    void SetPictureTime(int64_t time) { m_picture_time = time; }
    void SetEnd(int64_t end) { m_end = end; }

    // From a position on, which never goes back. Fewer frames than wanted when the film ends there, or might.
    int64_t Give(float* buffer, int64_t position, int64_t wanted)
    {
        if (m_end)
            wanted = std::clamp<int64_t>(LMsToSamples(*m_end, m_sample_rate) - position, 0, wanted);
        ReadUntil(position + wanted);
        const int64_t ready = std::clamp<int64_t>(m_frames_read - position, 0, wanted);
        std::copy_n(m_samples.begin(), ready * m_channels, buffer);
        m_samples.erase(m_samples.begin(), m_samples.begin() + ready * m_channels);

        // Pictures without sound.
        const int64_t silent_until = m_end ? position + wanted : LMsToSamples(m_picture_time, m_sample_rate);
        const int64_t silence = std::clamp<int64_t>(silent_until - position - ready, 0, wanted - ready);
        std::fill_n(buffer + ready * m_channels, silence * m_channels, 0.0f);
        return ready + silence;
    }

    // What the disk or the network didn't give has become silence.
    bool HasFailed() const { return m_has_sound && m_source->GetError() != kSoundHealthy; }

    bool IsPlayed(int64_t position) const { return m_end && position >= LMsToSamples(*m_end, m_sample_rate); }

private:
    void ReadUntil(int64_t position)
    {
        LNullTaskProgress progress;
        while (!m_is_over && m_frames_read < position) {
            const int64_t frames = LWaitForFrames(progress, m_source, std::min(position - m_frames_read, kBlock));
            m_is_over = frames == 0;
            std::vector<float> samples(frames * m_channels);
            m_source->Read(samples.data(), frames);
            m_samples.insert(m_samples.end(), samples.begin(), samples.end());
            m_frames_read += frames;
        }
    }

    LSoundSource m_source;
    const bool m_has_sound;
    bool m_is_over;
    const int32_t m_sample_rate;
    const uint8_t m_channels;
    int64_t m_frames_read = 0;
    std::deque<float> m_samples; // read, and not given yet
    int64_t m_picture_time = 0;  // of the last picture that was read
    std::optional<int64_t> m_end;
};

// What both sources share. Pictures and sound are read as far ahead of each other as it takes to know where a film
// ends.
class ClipSequence {
public:
    ClipSequence(std::vector<TitleClip> clips, int32_t sample_rate, uint8_t channels)
        : m_clips(std::move(clips)), m_sample_rate(sample_rate), m_channels(channels)
    {
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds)
    {
        std::lock_guard guard(m_picture_lock);
        if (m_frames.empty())
            return ReadPicture(progress, frame, wait_milliseconds);
        frame.MoveFrom(m_frames.front());
        m_frames.pop_front();
        return true;
    }

    void ReadSound(float* buffer, int64_t position, int64_t frames)
    {
        while (frames > 0) {
            const int64_t given = GiveSound(buffer, position, frames);
            buffer += given * m_channels;
            position += given;
            frames -= given;
            if (given == 0 && !ReadPictureAhead()) {
                std::fill_n(buffer, frames * m_channels, 0.0f);
                return;
            }
        }
    }

    // The length of all, once it is known.
    std::optional<int64_t> GetEnd()
    {
        std::lock_guard guard(m_lock);
        return m_end;
    }

    // Empty as long as all is well.
    std::string GetFailure()
    {
        std::lock_guard guard(m_picture_lock);
        return m_failure;
    }

private:
    struct PlayingSound {
        PlayingSound(int64_t start, ClipSound sound) : start(start), sound(std::move(sound)) {}

        int64_t start; // in the title, in frames
        ClipSound sound;
    };

    int64_t GiveSound(float* buffer, int64_t position, int64_t frames)
    {
        std::lock_guard guard(m_lock);
        while (m_sounds.size() > 1 && m_sounds.front().sound.IsPlayed(position - m_sounds.front().start))
            m_sounds.pop_front();
        return m_sounds.empty() ? 0 : m_sounds.front().sound.Give(buffer, position - m_sounds.front().start, frames);
    }

    bool ReadPictureAhead()
    {
        LNullTaskProgress progress;
        std::lock_guard guard(m_picture_lock);
        m_frames.emplace_back();
        if (ReadPicture(progress, m_frames.back(), kNoTimeLimit))
            return true;
        m_frames.pop_back();
        return false;
    }

    bool ReadPicture(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds)
    {
        if (HasSoundFailed())
            return Fail(progress, m_clips[m_next_clip - 1], "The sound of this film can't be read any more");
        if (!m_last.IsValid() && !OpenNextClip(progress, wait_milliseconds))
            return false;
        const int64_t start = m_start;
        if (!m_pictures_over) {
            LVideoFrame next;
            if (m_video->ReadFrame(progress, next, wait_milliseconds)) {
                frame.MoveFrom(m_last);
                m_last.MoveFrom(next);
                std::lock_guard guard(m_lock);
                m_sounds.back().sound.SetPictureTime(m_last.GetTime());
            } else if (progress.IsCancelled() || m_video->HasError()) {
                return Fail(progress, m_clips[m_next_clip - 1]);
            } else {
                m_pictures_over = true;
                m_last_end = FindEndOfPictures(m_clips[m_next_clip - 1].duration);
            }
        }
        if (m_pictures_over && !RepeatLastPicture(frame))
            return false;
        frame.SetTime(start + frame.GetTime());
        return true;
    }

    bool HasSoundFailed()
    {
        std::lock_guard guard(m_lock);
        return !m_sounds.empty() && m_sounds.back().sound.HasFailed();
    }

    // A file that was cut off still states its full length. What was measured is true, also for a slide that stays.
    int64_t FindEndOfPictures(int64_t measured) const
    {
        const int64_t last = m_last.GetTime();
        if (measured <= 0)
            return m_video->FindEndAfter(last);
        return measured > last ? measured : last + m_video->GetFrameLength();
    }

    // The last picture stays for as long as the film says, and while the sound goes on.
    bool RepeatLastPicture(LVideoFrame& frame)
    {
        std::lock_guard guard(m_lock);
        ClipSound& sound = m_sounds.back().sound;
        constexpr int64_t kPeriod = 40;
        constexpr int64_t kLongestStay = 5000; // a title that ends with one that stays longer would count as cut off
        const bool is_long = m_last_end - m_last.GetTime() > kLongestStay;
        if (is_long || sound.FindEnd(m_last_end + kPeriod) > m_last_end + kPeriod / 2) { // encoders pad it by a bit
            if (!frame.CopyFrom(m_last))
                return false;
            m_last.SetTime(is_long ? m_last.GetTime() + kLongestStay : m_last_end);
            m_last.SetFlags(0);
            sound.SetPictureTime(m_last.GetTime());
            m_last_end += is_long ? 0 : kPeriod;
            return true;
        }
        const int64_t end = m_last_end;
        m_video = LVideoSource(); // its decoder goes before the next one comes
        frame.MoveFrom(m_last);
        sound.SetEnd(end);
        m_start += end;
        m_sound_start += LMsToSamples(end, m_sample_rate);
        if (m_next_clip == m_clips.size())
            m_end = m_start;
        return true;
    }

    bool OpenNextClip(LTaskProgress& progress, uint32_t wait_milliseconds)
    {
        if (m_next_clip == m_clips.size() || !m_failure.empty())
            return false;
        TitleClip& clip = m_clips[m_next_clip];
        const LMediaSources sources = Open(progress, clip);
        clip.sources = {}; // closed when it has played
        m_video = sources.video;
        if (LacksItsSound(sources) || !m_video->ReadFrame(progress, m_last, wait_milliseconds)) {
            m_last.Clear();
            return Fail(progress, clip);
        }
        m_next_clip++;
        m_pictures_over = false;
        m_last.SetFlags(m_last.GetFlags() | LVideoFrame::kStartsClip);
        std::lock_guard guard(m_lock);
        m_sounds.emplace_back(m_sound_start, ClipSound(sources.sound, m_sample_rate, m_channels));
        return true;
    }

    // Or it was cancelled.
    bool Fail(LTaskProgress& progress, const TitleClip& clip, const char* reason = "This film can't be read any more")
    {
        if (progress.IsCancelled())
            return false;
        m_failure = m_video->GetFailureReason();
        if (m_failure.empty())
            m_failure = LFormat("%s: %s", reason, clip.path);
        return false;
    }

    std::vector<TitleClip> m_clips;
    const int32_t m_sample_rate;
    const uint8_t m_channels;

    std::mutex m_picture_lock; // for what follows; taken before the other
    size_t m_next_clip = 0;
    LVideoSource m_video;
    LVideoFrame m_last; // read, and not given yet
    bool m_pictures_over = false;
    int64_t m_last_end = 0;          // of the last picture, once they are over
    int64_t m_start = 0;             // of the film that is seen, in the title
    int64_t m_sound_start = 0;       // the same in frames of sound
    std::list<LVideoFrame> m_frames; // read ahead for the sound
    std::string m_failure;

    std::mutex m_lock;                // for what follows
    std::list<PlayingSound> m_sounds; // from the film that is heard to the one that is seen
    std::optional<int64_t> m_end;
};

class ClipSequenceVideo : public LVideoSourceBase {
public:
    ClipSequenceVideo(std::shared_ptr<ClipSequence> sequence, const LVideoDescription& description, int64_t duration)
        : m_sequence(std::move(sequence))
    {
        m_description = description;
        m_duration = duration;
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        if (m_error != kVideoHealthy)
            return false;
        if (m_sequence->ReadFrame(progress, frame, wait_milliseconds))
            return true;
        m_failure_reason = m_sequence->GetFailure();
        m_error = m_failure_reason.empty() ? kVideoHealthy : kVideoReadFailed;
        m_duration = m_sequence->GetEnd().value_or(m_duration);
        return false;
    }

    bool Seek(int64_t) override { return false; }

private:
    const std::shared_ptr<ClipSequence> m_sequence;
};

class ClipSequenceSound : public LSoundSourceBase {
public:
    ClipSequenceSound(
        std::shared_ptr<ClipSequence> sequence, int32_t sample_rate, uint8_t channels, int64_t expected_duration)
        : LSoundSourceBase(sample_rate, channels, kLoudest)
        , m_sequence(std::move(sequence))
        , m_expected_length(LMsToSamples(expected_duration, sample_rate))
    {
    }

    void Read(float* buffer, int64_t frames) override
    {
        m_sequence->ReadSound(buffer, m_position, frames);
        m_position += frames;
    }
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override
    {
        const std::optional<int64_t> end = m_sequence->GetEnd();
        return end ? LMsToSamples(*end, GetSampleRate()) : std::max(m_expected_length, m_position + GetSampleRate());
    }
    bool IsPending() const override { return !m_sequence->GetEnd(); }

private:
    static constexpr float kLoudest = 16; // converted sound may exceed full scale

    const std::shared_ptr<ClipSequence> m_sequence;
    const int64_t m_expected_length;
    int64_t m_position = 0;
};

// What is known of all films before the first one plays.
struct Overview {
    LVideoDescription largest;
    int64_t duration = 0;
    bool has_sound = false;

    void Add(const LMediaSources& sources, int64_t measured_duration)
    {
        const LVideoDescription& film = sources.video->GetDescription();
        if (film.format.height > largest.format.height || film.format.width > largest.format.width)
            largest = film;
        const int64_t length = measured_duration > 0 ? measured_duration : sources.video->GetDuration();
        duration = std::min(duration + length, LVideoSourceBase::kUnknownDuration);
        has_sound |= sources.sound->GetError() == kSoundHealthy;
    }
};

// The first film stays open, because it is about to play.
LTaskResult LookAt(LTaskProgress& progress, std::vector<TitleClip>& clips, Overview& overview)
{
    for (TitleClip& clip : clips) {
        LListeningProgress opening(progress);
        const LMediaSources sources = Open(opening, clip);
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        if (!opening.reason.empty())
            progress.ShowError(opening.reason);
        if (!sources.video.IsValid()) {
            const std::string reason = sources.video->GetFailureReason();
            if (!reason.empty() || opening.reason.empty())
                progress.ShowError(!reason.empty() ? reason : DescribeNoFilm(clip.path));
            return LTaskResult::Failed;
        }
        if (LacksItsSound(sources)) {
            progress.ShowErrorF("The sound of this film can't be read: %s", clip.path);
            return LTaskResult::Failed;
        }
        overview.Add(sources, clip.duration);
        if (&clip == &clips.front())
            clip.sources = sources;
    }
    return LTaskResult::Done;
}

} // namespace

LTaskResult MakeClipSequenceSources(
    LTaskProgress& progress, std::vector<TitleClip> clips, int32_t sample_rate, uint8_t channels, LMediaSources& joined)
{
    Overview all;
    const LTaskResult result =
        LRunThreaded(progress, [&](LTaskProgress& thread_progress) { return LookAt(thread_progress, clips, all); });
    if (result != LTaskResult::Done)
        return result;
    const auto sequence = std::make_shared<ClipSequence>(std::move(clips), sample_rate, channels);
    joined.video = LMakeVideoSource<ClipSequenceVideo>(sequence, all.largest, all.duration);
    joined.sound = LSoundSource();
    if (all.has_sound)
        joined.sound = LSoundSource(std::make_shared<ClipSequenceSound>(sequence, sample_rate, channels, all.duration));
    return LTaskResult::Done;
}
