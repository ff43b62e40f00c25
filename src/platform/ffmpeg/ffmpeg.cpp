#include "platform/ffmpeg/ffmpeg.h"

#include "platform/base/descriptor.h"
#include "platform/ffmpeg/pcm_in_mp4.h"

#include <algorithm>
#include <climits>
#include <fcntl.h>
#include <span>

namespace platform {

FFmpegLibrary::FFmpegLibrary()
{
    if (isComplete())
        av_log_set_level(AV_LOG_QUIET); // its messages would go to standard error
}

bool FFmpegLibrary::isComplete() const
{
    return util.isComplete && resample.isComplete && scale.isComplete && codec.isComplete && format.isComplete;
}

const FFmpegLibrary* GetFFmpegLibrary()
{
    return openLibrary<FFmpegLibrary>();
}

void FFmpegDeleter::operator()(AVFormatContext* file) const
{
    GetFFmpegLibrary()->avformat_close_input(&file);
}
void FFmpegDeleter::operator()(AVCodecContext* codec) const
{
    GetFFmpegLibrary()->avcodec_free_context(&codec);
}
void FFmpegDeleter::operator()(AVFrame* frame) const
{
    GetFFmpegLibrary()->av_frame_free(&frame);
}
void FFmpegDeleter::operator()(AVPacket* packet) const
{
    GetFFmpegLibrary()->av_packet_free(&packet);
}
void FFmpegDeleter::operator()(SwrContext* resampler) const
{
    GetFFmpegLibrary()->swr_free(&resampler);
}
void FFmpegDeleter::operator()(SwsContext* scaler) const
{
    GetFFmpegLibrary()->sws_freeContext(scaler);
}

static bool IsPlaylist(std::string_view format)
{
    return format == "concat" || format == "hls" || format == "dash" || format == "sdp" || format == "imf";
}

// Between files that FFmpeg reads as one stands a '|'. A path that has one itself gets another name, which holds while
// the file is kept.
static std::string WithoutSeparator(const std::string& path, std::vector<Descriptor>& kept)
{
    if (path.find('|') == path.npos)
        return path;
    kept.emplace_back(open(path.c_str(), O_PATH | O_CLOEXEC));
    return pathOfOpenFile(kept.back().number());
}

static std::string MakeUrl(
    const std::string& path, const std::vector<std::string>& further, std::vector<Descriptor>& kept)
{
    if (further.empty())
        return "file:" + path;
    std::string url = "concat:file:" + WithoutSeparator(path, kept);
    for (const std::string& file : further)
        url += "|file:" + WithoutSeparator(file, kept);
    return url;
}

static FFmpegPtr<AVFormatContext> OpenUrl(const std::string& url, int& error, const MediaFileReading& how)
{
    const FFmpegLibrary& ffmpeg = FFmpeg();
    AVFormatContext* file = nullptr;
    AVDictionary* options = nullptr;
    ffmpeg.av_dict_set(&options, "protocol_whitelist", url.starts_with("concat:") ? "file,concat,subfile" : "file", 0);
    ffmpeg.av_dict_set(&options, "skip_initial_bytes", std::to_string(how.skipped).c_str(), 0);
    if (how.as_recorded)
        ffmpeg.av_dict_set(&options, "ignore_editlist", "1", 0);
    error = ffmpeg.avformat_open_input(&file, url.c_str(), nullptr, &options);
    ffmpeg.av_dict_free(&options);
    return FFmpegPtr<AVFormatContext>(file);
}

FFmpegPtr<AVFormatContext> OpenMediaFile(const std::string& path, int& error, const MediaFileReading& how)
{
    error = AVERROR_DECODER_NOT_FOUND;
    if (!GetFFmpegLibrary())
        return nullptr;
    std::vector<Descriptor> kept;
    FFmpegPtr<AVFormatContext> opened = OpenUrl(MakeUrl(path, how.further_files, kept), error, how);
    if (opened && IsPlaylist(opened->iformat->name)) {
        error = AVERROR_INVALIDDATA;
        opened.reset();
    }
    if (opened && MayHaveWrongSampleSize(*opened)) {
        if (const std::string url = MakeUrlWithTrueSampleSizes(WithoutSeparator(path, kept)); !url.empty())
            opened = OpenUrl(url, error, how);
    }
    return opened;
}

// Stations that were recorded together are programs.
static bool IsOfSameStation(const AVFormatContext& file, int picture, int sound)
{
    const std::span programs(file.programs, file.nb_programs);
    const auto holds = [](const AVProgram* program, int stream) {
        return std::ranges::count(std::span(program->stream_index, program->nb_stream_indexes), unsigned(stream)) > 0;
    };
    return std::ranges::none_of(programs, [&](const AVProgram* program) { return holds(program, picture); }) ||
           std::ranges::any_of(
               programs, [&](const AVProgram* program) { return holds(program, picture) && holds(program, sound); });
}

static std::string LanguageOf(const AVStream& stream)
{
    const AVDictionaryEntry* const language = FFmpeg().av_dict_get(stream.metadata, "language", nullptr, 0);
    return language && std::string_view(language->value) != "und" ? language->value : "";
}

// Players take the first language. FFmpeg takes the sound with more channels, or of which it happened to see more.
static int FindFirstLanguage(const AVFormatContext& file, int picture, int best)
{
    constexpr int kForSome = AV_DISPOSITION_COMMENT | AV_DISPOSITION_HEARING_IMPAIRED | AV_DISPOSITION_VISUAL_IMPAIRED;
    const AVStream& chosen = *file.streams[best];
    // The packets of a DVD come in any order. Below its kind, a sound's id holds its number. A comment may be in mono.
    const bool is_of_dvd = file.iformat->name == std::string_view("mpeg");
    const auto place = [&](int stream) { return is_of_dvd ? file.streams[stream]->id & 7 : stream; };
    const int least_channels = is_of_dvd ? std::min(2, chosen.codecpar->ch_layout.nb_channels) : 1;
    const auto is_for_all = [&](const AVStream& stream) {
        return !(stream.disposition & kForSome) &&
               (stream.disposition & AV_DISPOSITION_DEFAULT) == (chosen.disposition & AV_DISPOSITION_DEFAULT);
    };
    const auto can_be_played = [&](const AVCodecParameters& codec) {
        return codec.codec_type == AVMEDIA_TYPE_AUDIO && codec.sample_rate > 0 &&
               codec.ch_layout.nb_channels >= least_channels && FFmpeg().avcodec_find_decoder(codec.codec_id);
    };
    int first = best;
    for (int i = 0; i < int(file.nb_streams); i++)
        if (place(i) < place(first) && can_be_played(*file.streams[i]->codecpar) && is_for_all(*file.streams[i]) &&
            IsOfSameStation(file, picture, i))
            first = i;
    const std::string language = LanguageOf(*file.streams[first]), other = LanguageOf(chosen);
    const bool is_other_language = !language.empty() && !other.empty() && language != other;
    return is_of_dvd || is_other_language ? first : best; // the files of a DVD name none
}

int FindBestSound(AVFormatContext& file)
{
    const int video = FFmpeg().av_find_best_stream(&file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    const AVCodec* decoder = nullptr; // asked for one, FFmpeg passes over what it can't decode
    const int playable = FFmpeg().av_find_best_stream(&file, AVMEDIA_TYPE_AUDIO, -1, video, &decoder, 0);
    return playable >= 0 ? FindFirstLanguage(file, video, playable)
                         : FFmpeg().av_find_best_stream(&file, AVMEDIA_TYPE_AUDIO, -1, video, nullptr, 0);
}

// A station may list sound that it never sends. So packets are looked for at some places, from the end on, where most
// sound still is.
int FindLateSound(AVFormatContext& file)
{
    constexpr int kPlaces = 8;
    constexpr int64_t kLook = 2 << 20; // bytes, a second of the best films
    const std::string_view format = file.iformat->name;
    if (format != "mpegts" && format != "mpeg")
        return AVERROR_STREAM_NOT_FOUND;
    const FFmpegPtr<AVPacket> packet(FFmpeg().av_packet_alloc());
    const int video = FFmpeg().av_find_best_stream(&file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    const int64_t size = FFmpeg().avio_size(file.pb);
    int found = INT_MAX;
    int64_t begin = std::max<int64_t>(size - kLook, 0);
    do {
        if (FFmpeg().av_seek_frame(&file, -1, begin, AVSEEK_FLAG_BYTE) < 0)
            break;
        while (file.pb->pos < begin + kLook && FFmpeg().av_read_frame(&file, packet.get()) >= 0) {
            const AVCodecParameters& codec = *file.streams[packet->stream_index]->codecpar;
            if (codec.codec_type == AVMEDIA_TYPE_AUDIO && FFmpeg().avcodec_find_decoder(codec.codec_id) &&
                IsOfSameStation(file, video, packet->stream_index))
                found = std::min(found, packet->stream_index);
            FFmpeg().av_packet_unref(packet.get());
        }
        begin -= std::max(size / kPlaces, kLook);
    } while (found == INT_MAX && begin > 0);
    FFmpeg().av_seek_frame(&file, -1, 0, AVSEEK_FLAG_BYTE);
    const int best = FindBestSound(file); // by now FFmpeg knows most kinds well enough to compare them
    return best >= 0 || found == INT_MAX ? best : found;
}

} // namespace platform
