#include "media/reader/film_length.h"

#include "foundation/texts/text_utilities.h"
#include "media/reader/ffmpeg_reader.h"
#include "media/reader/media_file.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <filesystem>

static constexpr int kPacketsBetweenCancels = 256;

// Where a file doesn't say when a picture is shown, that is as long after it was decoded as the codec puts it off.
static int64_t EndOf(const AVPacket& packet, const AVStream& stream)
{
    const AVRational rate = stream.avg_frame_rate;
    const bool has_duration = packet.duration > 0 || rate.num <= 0;
    const int64_t duration = has_duration ? packet.duration : int64_t(1 / (av_q2d(rate) * av_q2d(stream.time_base)));
    if (packet.pts != AV_NOPTS_VALUE)
        return FilmTimeMs(packet.pts + duration, stream.time_base);
    if (packet.dts != AV_NOPTS_VALUE)
        return FilmTimeMs(packet.dts + duration * (1 + stream.codecpar->video_delay), stream.time_base);
    return 0;
}

// Nothing is decoded, so this is as fast as the disk.
static LTaskResult ReadToEnd(
    LTaskProgress& progress, FFmpegReader& film, const AVStream& stream, uint64_t file_size, int64_t& end)
{
    const platform::FFmpegPtr<AVPacket> packet(platform::GetFFmpegLibrary()->av_packet_alloc());
    double shown = 0;
    for (int count = 0;; ++count) {
        if (count % kPacketsBetweenCancels == 0 && progress.IsCancelled())
            return LTaskResult::Cancelled;
        const FFmpegReader::Result result = film.ReadPacket(*packet);
        if (result == FFmpegReader::Result::End)
            return end > 0 ? LTaskResult::Done : LTaskResult::Failed;
        if (result == FFmpegReader::Result::Failed) {
            progress.ShowError(film.GetFailureReason());
            return LTaskResult::Failed;
        }
        if (result == FFmpegReader::Result::Packet)
            end = std::max(end, EndOf(*packet, stream));
        if (const double fraction = double(packet->pos) / double(file_size); fraction >= shown + 0.01)
            progress.SetProgress(shown = std::min(fraction, 1.0));
        platform::GetFFmpegLibrary()->av_packet_unref(packet.get());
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
    std::error_code unknown;
    return ReadToEnd(progress, film, stream, std::filesystem::file_size(path, unknown), duration);
}

LTaskResult ScanVideoDuration(LTaskProgress& progress, const std::string& path, int64_t& duration)
{
    duration = 0;
    progress.SetDeterminate();
    progress.SetText(LEllipsizeMiddle(path, 50), 1);
    const std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    const AVStream* stream = film ? film->GetVideoStream() : nullptr;
    if (!stream || !platform::GetFFmpegLibrary()->avcodec_find_decoder(stream->codecpar->codec_id))
        return LTaskResult::Failed;
    if (film->IsProtected()) {
        ShowProtectedError(progress, path);
        return LTaskResult::Failed;
    }
    return MeasureStream(progress, *film, *stream, path, duration);
}

int64_t GetMediaAudioDuration(LTaskProgress& progress, const std::string& path)
{
    const std::unique_ptr<FFmpegReader> film = OpenMediaFile(progress, path);
    const AVStream* stream = film ? film->FindAudioStream(-1) : nullptr;
    int64_t duration = 0;
    return stream && MeasureStream(progress, *film, *stream, path, duration) == LTaskResult::Done ? duration : 0;
}
