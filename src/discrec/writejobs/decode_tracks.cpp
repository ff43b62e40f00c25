#include "discrec/writejobs/disc_music.h"

#include "audioformats/open_audio_file.h"
#include "discrec/writejobs/song_row.h"
#include "discrec/writejobs/track_source.h"
#include "foundation/files/file_state.h"
#include "foundation/files/paths.h"
#include "foundation/threads/threaded_task.h"
#include "sound/amplify.h"
#include "sound/levels.h"
#include "sound/normalize.h"
#include "sound/pcm_samples.h"
#include "sound/wait_for_frames.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <optional>

namespace {

constexpr int kChannels = 2, kSampleRate = 44100;

// How loud a song is, and whether it begins and ends in the middle of the music.
struct Loudness {
    float peak = 0;
    bool begins_at_once = false;
    bool ends_at_once = false;
};

class Decoding {
public:
    Decoding(const std::vector<LAudioCDTrack>& tracks, const DecodeSettings& settings)
        : m_tracks(tracks), m_settings(settings), m_gains(tracks.size(), 1)
    {
    }
    LTaskResult Run(LTaskProgress& progress);

    // Once it has run.
    DiscMusic& Music() { return m_music; }
    const BurnErrorCode& Error() const { return m_error; }

private:
    using Visit = std::function<LTaskResult(LTaskProgress& progress, LSoundSource& source, size_t track)>;

    bool AreAllThere();
    LTaskResult ReadAll(LTaskProgress& progress, bool without_pause, const Visit& visit);
    LTaskResult FindGains(LTaskProgress& progress);
    LTaskResult Decode(LTaskProgress& progress, const LSoundSource& source);
    bool BeginTrack();
    int64_t LikelyFrames(size_t track) const { return LMsToSamples(m_tracks[track].duration, kSampleRate); }
    LTaskResult Fail(size_t track, std::string_view reason);

    const std::vector<LAudioCDTrack> m_tracks;
    const DecodeSettings m_settings;
    DiscMusic m_music;
    BurnErrorCode m_error;
    std::vector<float> m_gains;
    std::vector<int64_t> m_starts; // blocks
    int64_t m_frames = 0;          // in the file so far
};

LTaskResult Decoding::Run(LTaskProgress& progress)
{
    int64_t likely_blocks = 0;
    for (size_t track = 0; track < m_tracks.size(); track++)
        likely_blocks += std::max(LikelyFrames(track) / DiscMusic::kFramesInBlock + 1, kShortestTrack);
    if (!AreAllThere() || !m_music.Create(likely_blocks, m_error))
        return LTaskResult::Failed;
    if (m_settings.level > 0)
        if (const LTaskResult result = FindGains(progress); result != LTaskResult::Done)
            return result;

    progress.SetText("Preparing the songs...", 0);
    const LTaskResult result =
        ReadAll(progress, m_settings.without_pause, [this](LTaskProgress& part, LSoundSource& source, size_t track) {
            if (m_gains[track] != 1)
                source = LAmplifyPlugin(m_gains[track]).CreateFilter(source);
            return BeginTrack() ? Decode(part, source) : LTaskResult::Failed;
        });
    if (result != LTaskResult::Done)
        return result;
    if (!BeginTrack())
        return LTaskResult::Failed;
    const int64_t end = m_starts.back();
    m_starts.pop_back();
    return m_music.Finish(std::move(m_starts), end, 0, m_error) ? LTaskResult::Done : LTaskResult::Failed;
}

// Nobody wants to hear after ten minutes that the last song is missing.
bool Decoding::AreAllThere()
{
    m_error = {};
    for (size_t track = 0; track < m_tracks.size(); track++)
        if (const int error = FileState(m_tracks[track].path).error) {
            std::vector<BurnErrorEntry> entries = std::move(m_error.entries);
            Fail(track, strerror(error));
            entries.push_back(m_error);
            m_error = BurnErrorCode(kAudioUnreadable, entries.front().message);
            m_error.entries = std::move(entries);
        }
    return m_error.entries.empty();
}

LTaskResult Decoding::Fail(size_t track, std::string_view reason)
{
    m_error = BurnErrorCode(kAudioUnreadable, LFormat("%s: %s", m_tracks[track].path, reason));
    return LTaskResult::Failed;
}

LTaskResult Decoding::ReadAll(LTaskProgress& progress, bool without_pause, const Visit& visit)
{
    SongRow songs(m_tracks, without_pause);
    int64_t all = 1, done = 0;
    for (size_t track = 0; track < m_tracks.size(); track++)
        all += LikelyFrames(track);
    for (size_t track = 0; track < m_tracks.size(); track++) {
        const std::string& path = m_tracks[track].path;
        progress.SetText(LGetFileNameFromPath(path), 1);
        struct : LSubTaskProgress {
            using LSubTaskProgress::LSubTaskProgress;
            void SetText(std::string_view, int) override {}
        } part(progress, double(done) / all, double(LikelyFrames(track)) / all);
        done += LikelyFrames(track);

        auto [result, file, source] = songs.OpenNext(part);
        if (result == LTaskResult::Failed)
            m_error = BurnErrorCode(kAudioUnreadable, LDescribeAudioOpenError(source, path));
        if (result == LTaskResult::Done)
            result = visit(part, source, track);
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        if (result != LTaskResult::Done)
            return result;
        if (source->GetError() != kSoundHealthy)
            return Fail(track, "It can't be read to its end");
        if (source->HasGaps())
            return Fail(track, "A part of it is damaged");
        if (const char* const change = file.FindChangeOrWriter())
            return Fail(track, change);
        if (file.Before().IsAnotherThan(m_tracks[track].listed, m_tracks[track].size))
            return Fail(track, file.Before().NameAnother(m_tracks[track].listed));
        if (HasLostItsEnd(source, m_tracks[track]))
            return Fail(track, uint64_t(file.Before().status.st_size) == m_tracks[track].size
                                   ? "A part of it is damaged"
                                   : kIsShorter);
    }
    return LTaskResult::Done;
}

// Songs that run into each other keep the differences between them.
LTaskResult Decoding::FindGains(LTaskProgress& progress)
{
    progress.SetTextF(0, "Normalizing Audio to %d%%", m_settings.level);
    std::vector<Loudness> songs;
    const LTaskResult result = ReadAll(progress, false, [&songs](LTaskProgress& part, LSoundSource& source, size_t) {
        constexpr int64_t kEdge = kSampleRate / 100;
        constexpr float kHeard = 0.001f; // the noise of a studio is below that, an audience above
        const auto sounds_at = [&source](LSoundTime frame) {
            std::vector<float> edge(kEdge * kChannels);
            source->Seek(frame);
            source->Read(edge.data(), kEdge);
            return LGetPeakLevel(edge.data(), kEdge, kChannels) > kHeard;
        };
        const std::optional<float> peak = LMeasureLevel(part, source, NormalizeJob::kPeak);
        if (peak)
            songs.push_back({*peak, sounds_at(0), sounds_at(source->GetLength() - kEdge)});
        return peak ? LTaskResult::Done : LTaskResult::Cancelled;
    });
    if (result != LTaskResult::Done)
        return result;
    for (size_t first = 0, next; first < songs.size(); first = next) {
        float peak = songs[first].peak;
        for (next = first + 1; next < songs.size() && m_settings.without_pause && songs[next - 1].ends_at_once &&
                               songs[next].begins_at_once;
             next++)
            peak = std::max(peak, songs[next].peak);
        std::fill(m_gains.begin() + first, m_gains.begin() + next, LGainFor(peak, m_settings.level));
    }
    return LTaskResult::Done;
}

LTaskResult Decoding::Decode(LTaskProgress& progress, const LSoundSource& source)
{
    constexpr int64_t kPart = 32768;
    std::vector<float> samples(kPart * kChannels);
    std::vector<int16_t> rounded(samples.size());
    while (const int64_t frames = LWaitForFrames(progress, source, kPart)) {
        source->Read(samples.data(), frames);
        LConvertFloatToInt16(rounded.data(), samples.data(), frames * kChannels);
        if (!m_music.Append(
                {reinterpret_cast<const uint8_t*>(rounded.data()), frames * kChannels * sizeof(int16_t)}, m_error))
            return LTaskResult::Failed;
        m_frames += frames;
        progress.SetProgress(double(source->GetPosition()) / double(source->GetLength()));
    }
    return LTaskResult::Done;
}

// Also after the last one, where the next would begin. Without a pause it begins with the block in which the one before
// it ends, so that its own first sound is never cut off.
bool Decoding::BeginTrack()
{
    const bool is_last = m_starts.size() == m_tracks.size();
    const int64_t whole = m_frames / DiscMusic::kFramesInBlock;
    const bool is_whole = m_frames % DiscMusic::kFramesInBlock == 0;
    int64_t start = whole + (is_whole || (m_settings.without_pause && !is_last) ? 0 : 1);
    if (!m_starts.empty())
        start = std::max(start, m_starts.back() + kShortestTrack);
    m_starts.push_back(start);
    const int64_t missing = start * DiscMusic::kFramesInBlock - m_frames;
    if (missing <= 0)
        return true;
    m_frames += missing;
    return m_music.AppendSilence(missing, m_error);
}

} // namespace

LTaskResult DecodeTracks(LTaskProgress& progress, const std::vector<LAudioCDTrack>& tracks,
    const DecodeSettings& settings, DiscMusic& music, BurnErrorCode& error)
{
    const auto decoding = std::make_shared<Decoding>(tracks, settings);
    const LTaskResult result = LRunOrLeave(progress, [decoding](LTaskProgress& task) { return decoding->Run(task); });
    music = {};
    if (result == LTaskResult::Done)
        music = std::move(decoding->Music());
    error = result == LTaskResult::Cancelled ? kCanceled : decoding->Error();
    return result;
}
