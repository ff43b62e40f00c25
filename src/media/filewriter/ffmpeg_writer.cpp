#include "media/filewriter/ffmpeg_writer.h"

#include "foundation/texts/format.h"
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/encoders/ffmpeg_video_encoder.h"
#include "media/ffmpeg_errors.h"
#include "media/reader/film_packets.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <map>
#include <span>
#include <vector>

static constexpr int kBufferSize = 1 << 16;
static constexpr const char* kDvdMuxRate = "10080000"; // bits a second, as every drive reads them

struct FFmpegWriter::Parts {
    explicit Parts(OutputFileSink& sink) : sink(sink) {}

    const platform::FFmpegLibrary* const ffmpeg = platform::GetFFmpegLibrary();
    OutputFileSink& sink;
    int64_t position = 0;
    AVFormatContext* file = nullptr;
    std::map<int, AVStream*> streams;
    AVCodecID passed = AV_CODEC_ID_NONE; // of pictures that stay as they are
    bool has_picture = false;
    std::unique_ptr<VobSplitter> vobs; // writes the file of a DVD
    AVRational picture_time = {0, 1};
    int64_t pictures_before = 0; // for which the first one is shown longer, while the sound has not begun

    // FFmpeg writes through these. It goes back to fill in lengths and indexes, and leaves room where a long index is
    // to stand before a few pictures.
    static int Write(void* parts, uint8_t* bytes, int count)
    {
        Parts& m = *static_cast<Parts*>(parts);
        if (m.vobs)
            return m.vobs->OnOutputWrite(bytes, size_t(count)) ? count : AVERROR(EIO);
        const std::vector<uint8_t> room(size_t(std::max<int64_t>(m.position - m.sink.GetFileSize(), 0)));
        if (!room.empty() && !m.sink.Write(room.data(), room.size()))
            return AVERROR(EIO);
        const auto over = int(std::clamp<int64_t>(m.sink.GetFileSize() - m.position, 0, count));
        if ((over > 0 && !m.sink.WriteAt(m.position, bytes, size_t(over))) ||
            (over < count && !m.sink.Write(bytes + over, size_t(count - over))))
            return AVERROR(EIO);
        m.position += count;
        return count;
    }

    static int64_t Seek(void* parts, int64_t offset, int whence)
    {
        Parts& m = *static_cast<Parts*>(parts);
        if (whence == AVSEEK_SIZE)
            return m.sink.GetFileSize();
        const int64_t from = whence == SEEK_CUR ? m.position : whence == SEEK_END ? m.sink.GetFileSize() : 0;
        if (from + offset < 0)
            return AVERROR(EINVAL);
        return m.position = from + offset;
    }
};

FFmpegWriter::FFmpegWriter(OutputFileSink& sink, const char* muxer) : m(new Parts(sink))
{
    if (!m->ffmpeg || sink.HasFailed())
        return;
    if (!Check(m->ffmpeg->avformat_alloc_output_context2(&m->file, nullptr, muxer, nullptr)))
        return;
    // A film that is to begin at once on the Internet is read again, to put its index in front.
    m->file->url = m->ffmpeg->av_strdup(sink.GetOpenPath().c_str());
    m->file->pb = m->ffmpeg->avio_alloc_context(static_cast<uint8_t*>(m->ffmpeg->av_malloc(kBufferSize)), kBufferSize,
        1, m.get(), nullptr, Parts::Write, Parts::Seek);
}

FFmpegWriter::FFmpegWriter(OutputFileSink& sink, std::unique_ptr<VobSplitter> vobs) : FFmpegWriter(sink, "dvd")
{
    m->vobs = std::move(vobs);
    if (m->file)
        m->file->pb->seekable = 0;
}

FFmpegWriter::~FFmpegWriter()
{
    if (!m->file)
        return;
    if (m->file->pb)
        m->ffmpeg->av_freep(&m->file->pb->buffer);
    m->ffmpeg->avio_context_free(&m->file->pb);
    m->ffmpeg->avformat_free_context(m->file);
}

bool FFmpegWriter::IsOpen() const
{
    return m->file;
}

bool FFmpegWriter::WantsGlobalHeaders() const
{
    return m->file && m->file->oformat->flags & AVFMT_GLOBALHEADER;
}

bool FFmpegWriter::Check(int error)
{
    if (error < 0 && m_failure_reason.empty())
        m_failure_reason = "The film can't be written: " + DescribeFFmpegError(error) + ".";
    return error >= 0;
}

// Formats have their own names for codecs. Some have several, of which a film may need the one that it has.
static void ChooseTag(AVCodecParameters& codec, const AVOutputFormat& format)
{
    const std::string_view muxer = format.name;
    if (codec.codec_id == AV_CODEC_ID_HEVC && (muxer == "mp4" || muxer == "mov"))
        codec.codec_tag = MKTAG('h', 'v', 'c', '1'); // players of one maker know no other
    else if (codec.codec_id == AV_CODEC_ID_H264 && muxer == "avi" && codec.extradata_size > 0 && *codec.extradata == 1)
        codec.codec_tag = MKTAG('a', 'v', 'c', '1'); // has lengths in place of start codes
    else if (!format.codec_tag ||
             platform::FFmpeg().av_codec_get_id(format.codec_tag, codec.codec_tag) != codec.codec_id)
        codec.codec_tag = 0;
}

bool FFmpegWriter::CanHave(int codec_id) const
{
    return m->file && m->ffmpeg->avformat_query_codec(m->file->oformat, AVCodecID(codec_id), FF_COMPLIANCE_NORMAL) > 0;
}

void FFmpegWriter::AddStream(int stream, const AVCodecContext& encoder, const std::string& title)
{
    if (!m->file)
        return;
    AVStream* const added = m->ffmpeg->avformat_new_stream(m->file, nullptr);
    m->streams[stream] = added;
    m->ffmpeg->avcodec_parameters_from_context(added->codecpar, &encoder);
    added->time_base = encoder.time_base;
    added->avg_frame_rate = encoder.framerate;
    added->sample_aspect_ratio = encoder.sample_aspect_ratio;
    if (!title.empty())
        m->ffmpeg->av_dict_set(&added->metadata, "title", title.c_str(), 0);
    if (stream == kFirstSubPicture)
        added->disposition = AV_DISPOSITION_DEFAULT;
    ChooseTag(*added->codecpar, *m->file->oformat);
}

// Where pictures are only counted, they can't begin a little after the file.
static bool CountsPictures(const AVOutputFormat& format)
{
    const std::string_view muxer = format.name;
    return muxer == "avi" || muxer == "swf" || muxer == "rm";
}

// Decoders need some sound to find their way, which encoders put before the film's own. Returns how many samples of
// silence the encoder has to be given first, so that all of the film is heard and fits its pictures.
int64_t FFmpegWriter::MakeRoomBefore(const AVCodecContext& sound)
{
    if (sound.codec_id == AV_CODEC_ID_WMAV2)
        return sound.frame_size; // its decoders leave out a packet more than it begins with
    if (!m->file || !CountsPictures(*m->file->oformat))
        return 0;
    const AVRational step = m->streams[kVideo]->time_base;
    m->picture_time = step;
    m->pictures_before =
        m->ffmpeg->av_rescale_rnd(sound.initial_padding, step.den, int64_t(step.num) * sound.sample_rate, AV_ROUND_UP);
    return m->ffmpeg->av_rescale_q(m->pictures_before, step, {1, sound.sample_rate}) - sound.initial_padding;
}

void FFmpegWriter::AddSound(FFmpegAudioEncoder& encoder)
{
    encoder.BeginWithSilence(MakeRoomBefore(*encoder.GetCodec()));
    AddStream(kAudio, *encoder.GetCodec());
}

void FFmpegWriter::AddSubPictures(int stream)
{
    const platform::FFmpegPtr<AVCodecContext> codec(
        m->ffmpeg->avcodec_alloc_context3(m->ffmpeg->avcodec_find_encoder(AV_CODEC_ID_DVD_SUBTITLE)));
    codec->time_base = {1, 1000};
    AddStream(stream, *codec);
}

// Files tell the shape of pixels. Those of some kinds leave it to the pictures, which may know another.
static bool HasShapeOfItsOwn(const AVStream& film)
{
    const AVRational told = film.codecpar->sample_aspect_ratio;
    return film.sample_aspect_ratio.num > 0 &&
           av_cmp_q(film.sample_aspect_ratio, told.num > 0 ? told : AVRational{1, 1}) != 0;
}

// What speaks against a film's pictures in this kind of file. Empty for nothing.
static std::string FindObstacle(const FilmPackets& film, const AVOutputFormat& format)
{
    const std::string_view muxer = format.name;
    const bool tells_how_to_show = muxer == "mp4" || muxer == "mov" || muxer == "ipod" || muxer == "3gp";
    if (!tells_how_to_show && film.GetRotation() != 0)
        return "players would have to turn them";
    if (muxer == "flv" && HasShapeOfItsOwn(film.GetStream()))
        return "players would have to stretch them";
    if (!tells_how_to_show && film.BeginsHidden())
        return "some were cut off the beginning, but are still there";
    if ((muxer == "avi" || muxer == "asf") && film.GetStream().codecpar->video_delay > 0)
        return "some are stored before others that are shown earlier";
    return {};
}

bool FFmpegWriter::RefusePictures(const std::string& reason)
{
    m_failure_reason = LFormat("Files of this kind can't have the pictures of this film as they are: %s.",
        !reason.empty() ? reason : m->ffmpeg->avcodec_get_name(m->passed));
    return false;
}

bool FFmpegWriter::AddPictures(const FilmPackets& film)
{
    if (!m->file)
        return false;
    const AVStream& pictures = film.GetStream();
    m->passed = pictures.codecpar->codec_id;
    const bool is_read_whole = m->passed != AV_CODEC_ID_RV20; // of which FFmpeg keeps a part for itself
    const std::string obstacle = FindObstacle(film, *m->file->oformat);
    if (!CanHave(m->passed) || !is_read_whole || !obstacle.empty())
        return RefusePictures(obstacle);
    const LRational frame_time = FindTimeBase(film.GetDescription().frameRate);
    AVStream* const added = m->ffmpeg->avformat_new_stream(m->file, nullptr);
    m->streams[kVideo] = added;
    m->ffmpeg->avcodec_parameters_copy(added->codecpar, pictures.codecpar);
    ChooseTag(*added->codecpar, *m->file->oformat);
    added->time_base =
        m->file->oformat->flags & AVFMT_VARIABLE_FPS ? pictures.time_base : AVRational{frame_time.num, frame_time.den};
    added->avg_frame_rate = pictures.avg_frame_rate;
    if (pictures.sample_aspect_ratio.num > 0)
        added->codecpar->sample_aspect_ratio = pictures.sample_aspect_ratio;
    added->sample_aspect_ratio = added->codecpar->sample_aspect_ratio;
    for (const AVPacketSideData& fact : std::span(pictures.side_data, pictures.nb_side_data)) // as: which side is up
        if (uint8_t* const copy = m->ffmpeg->av_stream_new_side_data(added, fact.type, fact.size))
            std::copy_n(fact.data, fact.size, copy);
    return true;
}

bool FFmpegWriter::WriteHeader()
{
    if (!m->file)
        return false;
    AVDictionary* options = nullptr;
    const std::string_view muxer = m->file->oformat->name;
    if (muxer == "mp4")
        m->ffmpeg->av_dict_set(&options, "movflags", "faststart", 0);
    if (muxer == "dvd" || muxer == "mpeg") // with the average, hard scenes would come too late
        m->ffmpeg->av_dict_set(&options, "muxrate", kDvdMuxRate, 0);
    const int error = m->ffmpeg->avformat_write_header(m->file, &options);
    m->ffmpeg->av_dict_free(&options);
    if (error < 0 && m->passed != AV_CODEC_ID_NONE)
        return RefusePictures({}); // some kinds of files know only now
    return Check(error);
}

bool FFmpegWriter::WritePacket(const EncodedPacket& packet, int stream)
{
    const auto place = m->streams.find(stream);
    if (!m_failure_reason.empty() || place == m->streams.end())
        return false;
    const bool is_first_picture = stream == kVideo && !std::exchange(m->has_picture, true);
    if (is_first_picture && std::string_view(m->file->oformat->name) != "avi") // which knows pictures that stay
        for (int64_t later = 0; later < m->pictures_before; later++)
            if (!Write(packet, *place->second, later))
                return false;
    return Write(packet, *place->second, m->pictures_before);
}

bool FFmpegWriter::Write(const EncodedPacket& packet, const AVStream& place, int64_t pictures_later)
{
    platform::FFmpegPtr<AVPacket> out(m->ffmpeg->av_packet_alloc());
    const AVRational steps = {packet.timeBase.num, packet.timeBase.den};
    const int64_t start = m->ffmpeg->av_rescale_q(pictures_later, m->picture_time, steps);
    const auto time = [&](int64_t steps_until) {
        return steps_until == EncodedPacket::kNoTime
                   ? AV_NOPTS_VALUE
                   : m->ffmpeg->av_rescale_q(start + steps_until, steps, place.time_base);
    };
    out->data = const_cast<uint8_t*>(packet.data.data()); // copied
    out->size = int(packet.data.size());
    out->stream_index = place.index;
    out->pts = time(packet.pts);
    out->dts = time(packet.dts);
    out->duration = m->ffmpeg->av_rescale_q(packet.duration, steps, place.time_base);
    if (packet.flags & EncodedPacket::kKeyFrame)
        out->flags |= AV_PKT_FLAG_KEY;
    const int error = m->ffmpeg->av_interleaved_write_frame(m->file, out.get());
    if (error == AVERROR_PATCHWELCOME && std::string_view(m->file->oformat->name) == "rm" && m_failure_reason.empty())
        m_failure_reason = "A picture of this film is too large for this kind of file. A smaller size or a lower "
                           "bitrate helps.";
    return Check(error);
}

bool FFmpegWriter::Finish()
{
    if (!m_failure_reason.empty() || !Check(m->ffmpeg->av_write_trailer(m->file)))
        return false;
    m->ffmpeg->avio_flush(m->file->pb);
    if (m->vobs && !m->vobs->Finish())
        return Check(AVERROR(EIO));
    return m->sink.Finish() || Check(AVERROR(EIO));
}
