#include "media/reader/film_length.h"

#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "media/bluray/clip_information.h"
#include "media/reader/dvd_film_files.h"
#include "media/reader/ffmpeg_reader.h"
#include "media/reader/known_parts.h"
#include "media/reader/media_file.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/ffmpeg_sound_decoder.h"
#include "sound/missing_end.h"
#include "sound/sound_source.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

static constexpr int kPacketsBetweenCancels = 256;

namespace {

// When the last picture or sound of a stream is over.
class EndOfStream {
public:
    EndOfStream(const AVStream& stream, double frame_rate)
        : m_stream(stream)
        , m_usual_duration(frame_rate > 0 ? std::llround(1 / (frame_rate * av_q2d(stream.time_base))) : 0)
    {
    }

    void Add(const AVPacket& packet)
    {
        m_lacks_times |= packet.pts == AV_NOPTS_VALUE;
        const int64_t duration = packet.duration > 0 ? packet.duration : m_usual_duration;
        int64_t begin = m_end;
        if (!m_lacks_times)
            begin = packet.pts;
        else if (packet.dts != AV_NOPTS_VALUE) // a codec shows pictures so long after it has decoded as many
            begin = packet.dts + duration * m_stream.codecpar->video_delay;
        m_end = std::max(m_end, begin + duration);
    }
    int64_t GetMilliseconds() const { return FilmTimeMs(m_end, m_stream.time_base); }

private:
    const AVStream& m_stream;
    const int64_t m_usual_duration;
    int64_t m_end = 0;          // in the steps of the stream, because what is rounded would add up
    bool m_lacks_times = false; // some packets say only when they are decoded
};

} // namespace

// Nothing is decoded, so this is as fast as the disk.
static LTaskResult ReadToEnd(
    LTaskProgress& progress, FFmpegReader& film, const AVStream& stream, const std::string& path, int64_t& duration)
{
    std::error_code unknown;
    const double file_size = double(std::filesystem::file_size(path, unknown));
    const platform::FFmpegPtr<AVPacket> packet(platform::FFmpeg().av_packet_alloc());
    EndOfStream end(stream, &stream == film.GetVideoStream() ? film.GetFrameRate() : 0);
    KeyPictures key_pictures;
    double shown = 0;
    for (int count = 0;; ++count) {
        if (count % kPacketsBetweenCancels == 0 && progress.IsCancelled())
            return LTaskResult::Cancelled;
        const FFmpegReader::Result result = film.ReadPacket(*packet);
        if (result == FFmpegReader::Result::End) {
            film.RememberJoints();
            if (!film.HasTimes())
                RememberKeyPictures(path, key_pictures);
            duration = end.GetMilliseconds();
            return duration > 0 ? LTaskResult::Done : LTaskResult::Failed;
        }
        if (result == FFmpegReader::Result::Failed) {
            progress.ShowError(film.GetFailureReason());
            return LTaskResult::Failed;
        }
        if (result == FFmpegReader::Result::Packet) {
            if (!film.HasTimes()) {
                packet->pts = packet->dts = AV_NOPTS_VALUE; // they are FFmpeg's guess
                key_pictures.Note(*packet, stream.codecpar->codec_id);
            }
            end.Add(*packet);
        }
        if (const double fraction = double(packet->pos) / file_size; fraction >= shown + 0.01)
            progress.SetProgress(shown = std::min(fraction, 1.0));
        platform::FFmpeg().av_packet_unref(packet.get());
    }
}

static LTaskResult MeasureStream(
    LTaskProgress& progress, FFmpegReader& film, const AVStream& stream, const std::string& path, int64_t& duration)
{
    const std::optional<int64_t> stated = film.GetStreamDurationMs(stream);
    duration = stated.value_or(0);
    if (stated)
        return LTaskResult::Done;
    film.Follow(stream);
    return ReadToEnd(progress, film, stream, path, duration);
}

static void TellForeignPart(LTaskProgress& progress, const FFmpegReader& film, const std::string& path, int64_t end)
{
    if (const std::optional<int64_t> begin = film.FindForeignPart(end))
        progress.ShowErrorF("\"%s\" holds recordings of different kinds. Pictures or sound are missing from %s on. "
                            "Split the file there and add both parts.",
            path, LFormatTimeHMSRounded(*begin));
}

static void TellHole(LTaskProgress& progress, const FFmpegReader& film, const std::string& path)
{
    if (film.HasHole())
        progress.ShowErrorF("A part of \"%s\" is missing: there is a hole in the file.", path);
    if (const std::string missing = FindMissingDvdFile(path); !missing.empty())
        progress.ShowErrorF("A part of \"%s\" is missing: there is no \"%s\".", path, LGetFileNameFromPath(missing));
    else if (IsDvdFilmCut(path) || IsBlurayClipCut(path))
        progress.ShowErrorF("The film of \"%s\" isn't complete. Copy its whole folder again.", path);
    else if (LEndsInPacket(path))
        progress.ShowErrorF("The file \"%s\" isn't complete. Its end is missing.", path);
}

static void TellSilence(LTaskProgress& progress, const FFmpegReader& film, const std::string& path)
{
    const AVStream* sound = film.FindAudioStream(-1);
    const uint8_t error = sound ? FFmpegSoundDecoder(*sound).GetError() : uint8_t(kSoundHealthy);
    if (error == kSoundHealthy)
        return;
    const AVCodecParameters& codec = *sound->codecpar;
    std::string reason = "it is copy protected";
    if (error == kSoundNoMemory)
        reason = "there is too little memory";
    else if (error == kSoundCorrupt)
        reason = "it is damaged";
    else if (error != kSoundEncrypted && codec.codec_id != AV_CODEC_ID_NONE)
        reason = LFormat("no decoder for %s", platform::FFmpeg().avcodec_get_name(codec.codec_id));
    else if (error != kSoundEncrypted)
        reason = "its format is unknown";
    progress.ShowErrorF("The sound of \"%s\" can't be played here (%s). The disc would be silent.", path, reason);
}

// Of an interrupted download the first part says how long the whole film is. The length is what is there of it then.
static LTaskResult MeasureCutFilm(
    LTaskProgress& progress, FFmpegReader& film, const AVStream& stream, const std::string& path, int64_t& duration)
{
    constexpr int64_t kInexact = 1000;
    const int64_t usual_error = LIsFilmCut(path) ? kInexact : 10 * kInexact;
    const int64_t begin = film.GetStartMs();
    // Of some formats FFmpeg tells only how long the rest is. In several files of a DVD, a missing end is a hole.
    const double missing = FindFurtherDvdFiles(path).empty() ? LFindMissingEnd(path, film.IsRecording()) : 0;
    if (missing == 0 && !film.GetStreamDurationMs(stream))
        return LTaskResult::Done;
    duration += std::llround(double(duration) * missing);
    film.Follow(stream);
    int64_t end = 0;
    for (const int64_t start :
        {std::max<int64_t>(duration - 1000, 0), int64_t(0)}) { // some can't find their end at once
        if (!film.Seek(start))
            return LTaskResult::Done;
        end = 0;
        if (ReadToEnd(progress, film, stream, path, end) == LTaskResult::Cancelled)
            return LTaskResult::Cancelled;
        if (!film.GetFailureReason().empty())
            return LTaskResult::Failed; // that has been told
        const int64_t reached = std::max(end, film.GetReachedTime());
        if (begin > kInexact && std::abs(reached + begin - duration) < std::abs(reached - duration))
            duration = std::max(duration - begin, reached); // the file states when it ends on its own clock
        if (reached < duration - usual_error && (start > 0 || !LIsWholeMatroska(path)))
            continue;
        const bool is_cut = reached < duration - kInexact && film.FindAudioStream(-1); // else the last picture stays
        duration = is_cut ? reached : duration;
        return LTaskResult::Done;
    }
    progress.ShowErrorF("The file \"%s\" isn't complete. Only the first %s of %s are there.", path,
        LFormatTimeHMSRounded(end), LFormatTimeHMSRounded(duration));
    duration = end;
    return end > 0 ? LTaskResult::Done : LTaskResult::Failed;
}

LTaskResult ScanVideoDuration(LTaskProgress& progress, const std::string& path, int64_t& duration, LFilmLook* look)
{
    duration = 0;
    progress.SetDeterminate();
    progress.SetText(LEllipsizeMiddle(path, 50), 1);
    const std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    const AVStream* stream = film ? film->GetVideoStream() : nullptr;
    if (stream && film->IsProtected()) {
        ShowProtectedError(progress, path);
        return LTaskResult::Failed;
    }
    if (!stream || !platform::FFmpeg().avcodec_find_decoder(stream->codecpar->codec_id))
        return LTaskResult::Failed;
    if (look)
        *look = {film->GetShape(), film->GetFrameRate()};
    LTaskResult result = MeasureStream(progress, *film, *stream, path, duration);
    if (result == LTaskResult::Failed && film->HasEncryptedPart())
        ShowProtectedError(progress, path);
    else if (result == LTaskResult::Done && film->HasEncryptedPart())
        progress.ShowErrorF("A part of \"%s\" is missing: it is copy protected.", path);
    if (result == LTaskResult::Done) {
        TellForeignPart(progress, *film, path, duration);
        result = MeasureCutFilm(progress, *film, *stream, path, duration);
    }
    if (result == LTaskResult::Done)
        TellHole(progress, *film, path);
    if (result != LTaskResult::Done)
        return result;
    if (film->IsProtected()) { // some files tell it only of each picture
        ShowProtectedError(progress, path);
        return LTaskResult::Failed;
    }
    TellSilence(progress, *film, path);
    return LTaskResult::Done;
}

int64_t GetMediaAudioDuration(LTaskProgress& progress, const std::string& path)
{
    const std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    const AVStream* stream = film ? film->FindAudioStream(-1) : nullptr;
    int64_t duration = 0;
    return stream && MeasureStream(progress, *film, *stream, path, duration) == LTaskResult::Done ? duration : 0;
}
