#include "media/output/encoder_output.h"

#include "media/bluray/ts_muxer.h"
#include "media/dvd/dvd_program_stream_writer.h"
#include "media/encoders/bluray_sound_encoder.h"
#include "media/encoders/bluray_video_encoder.h"
#include "media/encoders/dvd_video_encoder.h"
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/filewriter/film_file_encoder.h"
#include "media/filewriter/film_file_format.h"
#include "sound/sound_time.h"
#include "video/settings/encoder_params.h"

#include <algorithm>
#include <cmath>

// Seconds by which a DVD's sound goes before the pictures, because a pack of it is full only after a while.
static constexpr double kSoundAhead = 0.25;

// Kilobits per second that a DVD has for pictures and sound together. With more, pictures would come too late.
static constexpr int kDvdBitrate = 9900;

// A sound that ends before its film isn't waited for any longer than this.
static constexpr double kLongestWait = 2;

// Stands in the place of an encoder when pictures stay as they are.
class PacketPasser : public LVideoEncoder {
public:
    bool Encode(LVideoFrame& frame) override
    {
        m_packet = frame.GetPacket();
        return m_packet || Fail("A picture can't be written as it is.");
    }
    bool Flush() override { return true; }
    bool GetPacket(EncodedPacket& packet) override
    {
        if (!m_packet)
            return false;
        packet = std::move(*m_packet);
        m_packet.reset();
        return true;
    }

private:
    std::shared_ptr<EncodedPacket> m_packet;
};

bool IsEncoderOutputFormat(const VideoOutputSettings& settings)
{
    const VideoOutputSettings::M2ts& m2ts = settings.m2ts;
    switch (settings.format) {
    case VideoFormat::Vob:
        return settings.vob.video_codec == kCodecMpeg2;
    case VideoFormat::M2ts:
        return m2ts.bdav ? m2ts.video_codec == kCodecH264 && m2ts.audio_codec == kCodecPcmBluray
                         : m2ts.video_codec == kCodecMpeg2 && m2ts.audio_codec == kCodecAc3;
    default:
        const EncoderParams params = settings.GetEncoderParams().value_or(EncoderParams());
        return IsFilmFileFormat(settings.format) && LGetFFmpegEncoderName(params.video_codec) &&
               LGetFFmpegEncoderName(params.audio_codec);
    }
}

EncoderOutput::EncoderOutput(const std::string& path, const VideoOutputSettings& settings, const FilmExtras& extras)
    : m_settings(settings)
    , m_extras(extras)
    , m_sound_ahead(settings.format == VideoFormat::Vob ? kSoundAhead : 0)
    , m_sub_pictures(extras.sub_pictures)
{
    if (extras.pass == 1)
        return;
    m_sink = std::make_unique<OutputFileSink>(path, extras.progress);
    if (m_sink->HasFailed())
        FailToWrite();
    if (IsFilmFileFormat(settings.format)) {
        auto writer = std::make_unique<FFmpegWriter>(*m_sink, GetMuxerName(settings));
        m_file_writer = writer.get();
        m_writer = std::move(writer);
        return;
    }
    if (settings.format == VideoFormat::M2ts) {
        m_writer = std::make_unique<TsMuxer>(*m_sink, path, settings, extras.clip);
        return;
    }
    const DvdProgramStreamWriter::Names names = {settings.disc_file.vob_number, settings.disc_file.vob_mask};
    if (extras.vobus) {
        const LRational time_base = FindTimeBase(settings.vob.GetFrameRate());
        auto writer = std::make_unique<FFmpegWriter>(
            *m_sink, std::make_unique<VobSplitter>(*m_sink, path, names, time_base, *extras.vobus));
        m_file_writer = writer.get();
        m_writer = std::move(writer);
        return;
    }
    m_writer = std::make_unique<DvdProgramStreamWriter>(*m_sink, path, names);
}

EncoderOutput::~EncoderOutput() = default;

bool EncoderOutput::Fail(const std::string& reason)
{
    if (m_failure_reason.empty())
        m_failure_reason = reason;
    return false;
}

bool EncoderOutput::FailToWrite()
{
    return Fail(m_sink->HasFailed() ? m_sink->GetFailureReason() : m_writer->GetFailureReason());
}

template<class Encoder, class Place, class... Wishes>
bool EncoderOutput::Open(Place& place, const Wishes&... wishes)
{
    auto encoder = std::make_unique<Encoder>();
    if (!encoder->Open(wishes...))
        return Fail(encoder->GetFailureReason());
    place = std::move(encoder);
    return true;
}

bool EncoderOutput::OpenVideo(LVideoDescription& film)
{
    if (m_extras.packets)
        return PassPictures();
    film.format.SetFormatAndSize(LPixelFormat::YUV420, film.format.width, film.format.height);
    const bool is_open = IsFilmFileFormat(m_settings.format)     ? OpenFileVideo(film)
                         : m_settings.format == VideoFormat::Vob ? OpenDvdVideo(film)
                                                                 : OpenTransportVideo(film);
    return is_open && m_failure_reason.empty();
}

bool EncoderOutput::OpenDvdVideo(LVideoDescription& film)
{
    film.frameRate = m_settings.vob.GetFrameRate();
    const int most = std::min(kDvdBitrate - m_settings.vob.audio_bitrate, Mpeg2Settings::kHighestBitrate);
    const int average = std::min(m_settings.vob.average_bitrate, most);
    const Mpeg2Settings settings = {.average_bitrate = average,
        .max_bitrate =
            std::clamp(std::max(m_settings.vob.max_bitrate, VideoOutputSettings::Vob::kLeastBitrate), average, most),
        .is_interlaced = m_settings.vob.interlaced,
        .pass = m_extras.pass,
        .stats = m_extras.stats};
    auto encoder = std::make_unique<DvdVideoEncoder>();
    if (!encoder->Open(film, settings))
        return Fail(encoder->GetFailureReason());
    if (m_file_writer)
        m_file_writer->AddStream(ContainerWriter::kVideo, *encoder->GetCodec());
    m_video = std::move(encoder);
    return true;
}

bool EncoderOutput::OpenTransportVideo(LVideoDescription& film)
{
    const double film_rate = std::exchange(film.frameRate, m_settings.m2ts.FindFrameRate(film.frameRate));
    const int average = m_settings.m2ts.GetVideoBitrate();
    if (m_settings.m2ts.bdav)
        return Open<BlurayVideoEncoder>(m_video, film, average, m_settings.IsInterlaced(film_rate, film.frameRate));
    const Mpeg2Settings settings = {.average_bitrate = std::min(average, Mpeg2Settings::kHighestBitrate),
        .max_bitrate = Mpeg2Settings::kHighestBitrate,
        .is_dvd = false};
    return Open<FFmpegMpeg2Encoder>(m_video, film, settings);
}

bool EncoderOutput::OpenFileVideo(LVideoDescription& film)
{
    FitFilmToFormat(m_settings, film);
    m_picture_length = int64_t(std::ceil(1000 / film.frameRate));
    if (m_file_writer && !m_file_writer->IsOpen())
        return Fail(m_file_writer->GetFailureReason());
    const bool has_global_header = m_file_writer && m_file_writer->WantsGlobalHeaders();
    auto encoder = std::make_unique<FilmFileEncoder>();
    if (!encoder->Open(film, m_settings, has_global_header, m_extras.pass, m_extras.stats))
        return Fail(encoder->GetFailureReason());
    if (m_file_writer)
        m_file_writer->AddStream(ContainerWriter::kVideo, *encoder->GetCodec());
    m_video = std::move(encoder);
    return true;
}

bool EncoderOutput::PassPictures()
{
    if (!m_file_writer || m_extras.vobus)
        return Fail("Pictures on discs have to be encoded anew.");
    m_video = std::make_unique<PacketPasser>();
    return m_file_writer->AddPictures(*m_extras.packets) || FailToWrite();
}

bool EncoderOutput::OpenFileSound(const FilmFileSound& wanted)
{
    const char* const name = LGetFFmpegEncoderName(m_settings.GetEncoderParams()->audio_codec);
    auto encoder = std::make_unique<FFmpegAudioEncoder>();
    if (!encoder->Open(name, wanted.sample_rate, wanted.channels, wanted.bits_per_second,
            m_file_writer && m_file_writer->WantsGlobalHeaders(), wanted.packet_length, wanted.quality))
        return Fail(encoder->GetFailureReason());
    if (m_file_writer) {
        encoder->BeginWithSilence(m_file_writer->MakeRoomBefore(*encoder->GetCodec()));
        m_file_writer->AddStream(ContainerWriter::kAudio, *encoder->GetCodec());
    }
    m_sound = std::move(encoder);
    return true;
}

bool EncoderOutput::OpenSound(const FilmFileSound& wanted)
{
    m_sound_format = wanted;
    if (IsFilmFileFormat(m_settings.format) || m_file_writer)
        return OpenFileSound(wanted);
    if (m_settings.format == VideoFormat::M2ts && m_settings.m2ts.bdav)
        return Open<BluraySoundEncoder>(m_sound, wanted.sample_rate, wanted.channels);
    return Open<FFmpegAudioEncoder>(m_sound, "ac3", wanted.sample_rate, wanted.channels, wanted.bits_per_second);
}

bool EncoderOutput::OpenSubtitles(const LVideoDescription& film)
{
    const int sub_pictures = m_extras.vobus && m_sub_pictures ? m_sub_pictures->GetStreamCount() : 0;
    for (int stream = 0; m_file_writer && stream < sub_pictures; stream++)
        m_file_writer->AddSubPictures(ContainerWriter::kFirstSubPicture + stream);
    if (!m_extras.subtitles || !m_file_writer || m_extras.vobus)
        return true;
    const auto subtitles = std::make_shared<FilmSubtitles>(m_extras.subtitles, film.format);
    m_sub_pictures = subtitles;
    return subtitles->AddStreams(*m_file_writer) || Fail(subtitles->GetFailureReason());
}

bool EncoderOutput::WriteHeader()
{
    return !m_writer || m_writer->WriteHeader() || FailToWrite();
}

static double FindSeconds(int64_t time, LRational time_base)
{
    return double(time) * time_base.num / time_base.den;
}

bool EncoderOutput::WriteVideoFrame(LVideoFrame& frame)
{
    if (!m_failure_reason.empty())
        return false;
    const int64_t time = frame.GetTime();
    if (!FillSoundUntil(time))
        return false;
    m_film_end = time + m_picture_length;
    if (!WriteFirstPicture(frame) || !m_video->Encode(frame))
        return Fail(m_video->GetFailureReason());
    return AskForSubPictures(time) && TakeVideoPackets() && WriteInOrder(false);
}

// A film file begins with a picture, even where its film has none yet.
bool EncoderOutput::WriteFirstPicture(const LVideoFrame& frame)
{
    LVideoFrame first;
    if (std::exchange(m_has_begun, true) || !m_file_writer || m_extras.packets || frame.GetTime() <= 0 ||
        !first.CopyFrom(frame))
        return true;
    first.SetTime(0);
    return m_video->Encode(first);
}

bool EncoderOutput::AskForSubPictures(int64_t time)
{
    const int count = m_sub_pictures && m_writer ? m_sub_pictures->GetStreamCount() : 0;
    for (int stream = 0; stream < count; stream++) {
        EncodedPacket packet;
        while (m_sub_pictures->Produce(stream, time, packet)) {
            if (packet.pts == EncodedPacket::kNoTime) {
                packet.pts = packet.dts = time;
                packet.timeBase = {1, 1000};
            }
            const double seconds = FindSeconds(packet.dts, packet.timeBase);
            const auto later = std::ranges::upper_bound(m_sounds, seconds, {}, &WaitingPacket::time);
            m_sounds.insert(later, {ContainerWriter::kFirstSubPicture + stream, seconds, std::move(packet)});
            packet = {};
        }
        if (!m_sub_pictures->GetFailureReason().empty())
            return Fail(m_sub_pictures->GetFailureReason());
    }
    return true;
}

bool EncoderOutput::TakeVideoPackets()
{
    EncodedPacket packet;
    while (m_video->GetPacket(packet)) {
        if (m_writer) {
            const double time = FindSeconds(packet.dts, packet.timeBase);
            m_pictures.push_back({ContainerWriter::kVideo, time, std::move(packet)});
        }
    }
    return m_video->GetFailureReason().empty() || Fail(m_video->GetFailureReason());
}

bool EncoderOutput::WriteAudio(const float* interleaved, int64_t frames)
{
    if (!m_failure_reason.empty())
        return false;
    m_sound_frames += frames;
    return m_sound->Write(interleaved, frames) ? TakeSoundPackets() : Fail(m_sound->GetFailureReason());
}

bool EncoderOutput::TakeSoundPackets()
{
    EncodedPacket packet;
    while (m_sound->GetPacket(packet)) {
        m_sound_end = FindSeconds(packet.pts, packet.timeBase);
        if (m_writer)
            m_sounds.push_back({ContainerWriter::kAudio, m_sound_end, std::move(packet)});
    }
    return m_sound->GetFailureReason().empty() || Fail(m_sound->GetFailureReason());
}

// Some films have a piece of sound for each picture, also after their sound has ended.
bool EncoderOutput::FillSoundUntil(int64_t time)
{
    if (!m_sound || !(m_settings.format == VideoFormat::Dv || NeedsSound(m_settings)))
        return true;
    const int64_t missing = LMsToSamples(time, m_sound_format.sample_rate) - m_sound_frames;
    const std::vector<float> silence(std::max<int64_t>(missing, 0) * m_sound_format.channels);
    return missing <= 0 || WriteAudio(silence.data(), missing);
}

bool EncoderOutput::FinishAudio()
{
    m_has_sound_ended = true;
    return FillSoundUntil(m_film_end) && m_failure_reason.empty() && m_sound->Flush() && TakeSoundPackets();
}

// The encoders' packets come whenever they are ready. In the file they stand in the order in which they are needed.
bool EncoderOutput::WriteInOrder(bool is_last)
{
    while (!m_pictures.empty()) {
        const double sound_needed = m_pictures.front().time + m_sound_ahead;
        const bool is_sound_there = !m_sound || m_has_sound_ended || m_sound_end >= sound_needed ||
                                    m_pictures.back().time > m_pictures.front().time + kLongestWait;
        if (!is_last && !is_sound_there)
            break;
        while (!m_sounds.empty() && m_sounds.front().time <= sound_needed)
            if (!Write(m_sounds))
                return false;
        if (!Write(m_pictures))
            return false;
    }
    while (is_last && !m_sounds.empty())
        if (!Write(m_sounds))
            return false;
    return true;
}

bool EncoderOutput::Write(std::deque<WaitingPacket>& packets)
{
    const WaitingPacket first = std::move(packets.front());
    packets.pop_front();
    return m_writer->WritePacket(first.packet, first.stream) || FailToWrite();
}

bool EncoderOutput::Finish()
{
    if (m_sound && !m_has_sound_ended && !FinishAudio()) // silence that nobody else finishes
        return false;
    if (!m_failure_reason.empty() || !m_video->Flush() || !TakeVideoPackets() || !WriteInOrder(true))
        return false;
    return !m_writer || m_writer->Finish() || FailToWrite();
}
