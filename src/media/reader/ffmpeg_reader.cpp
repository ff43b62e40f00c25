#include "media/reader/ffmpeg_reader.h"

#include "foundation/texts/format.h"
#include "media/ffmpeg_errors.h"
#include "media/reader/dvd_film_files.h"
#include "media/reader/encrypted_packets.h"
#include "media/reader/known_parts.h"
#include "media/reader/swf_file.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/missing_end.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <span>
#include <string_view>

using platform::FFmpeg;
using std::string_view;

static constexpr AVRational kMicroseconds = {1, AV_TIME_BASE};

// Encoders of sound need a run-up. What begins that much before the first picture is no sound of the film.
static constexpr int64_t kLongestRunUp = 100000;

// A packet that claims to come so long after the stated end is damaged. It is shown when its turn comes.
static constexpr int64_t kLongestExcess = 10000000;
static constexpr int64_t kLongestFilm = 100 * 3600 * int64_t(AV_TIME_BASE); // of which one may state the length

// Between decoding a picture and showing it: this, or so many pictures.
static constexpr int64_t kLongestDelay = 10000000;
static constexpr int64_t kMostDelayedPictures = 16;

static constexpr int64_t kSmallStep = 256 << 10; // bytes, read in no time

// Nothing where the file has no time, or a damaged one that no calculation could hold.
static std::optional<int64_t> ToMicroseconds(int64_t time, AVRational unit)
{
    constexpr int64_t kLifetime = int64_t(1) << 52;
    const int64_t converted = time != AV_NOPTS_VALUE ? FFmpeg().av_rescale_q(time, unit, kMicroseconds) : kLifetime;
    return converted > -kLifetime && converted < kLifetime ? std::optional(converted) : std::nullopt;
}

int64_t FilmTimeMs(int64_t time, AVRational unit)
{
    return FFmpeg().av_rescale_rnd(time, int64_t(unit.num) * 1000, unit.den, AV_ROUND_UP);
}

// Formats of photos, and one that would play letters.
static bool IsFilmFormat(string_view name)
{
    return !name.ends_with("_pipe") && name != "image2" && name != "alias_pix" && name != "brender_pix" &&
           name != "tty";
}

FFmpegReader::~FFmpegReader()
{
    if (m_file)
        platform::FFmpegDeleter()(m_file);
}

bool FFmpegReader::Open(const std::string& path)
{
    m_path = path;
    int error;
    const std::vector<std::string> further_files = FindFurtherDvdFiles(path);
    m_file = platform::OpenMediaFile(path, error, {.further_files = further_files}).release();
    if (!m_file && (error == AVERROR(EACCES) || error == AVERROR(EIO)))
        m_failure_reason = LFormat("The file \"%s\" could not be read: %s.", path, DescribeFFmpegError(error));
    if (!m_file || !IsFilmFormat(m_file->iformat->name) || FFmpeg().avformat_find_stream_info(m_file, nullptr) < 0)
        return false;
    if (IsFlash() && !TakeLengthOfFlash())
        return false;
    m_size_at_first = m_file->pb ? FFmpeg().avio_size(m_file->pb) : 0;
    if (!further_files.empty())
        m_size = m_size_at_first;
    if (std::strcmp(m_file->iformat->name, "mpeg") == 0)
        m_is_encrypted = IsDvdFileEncrypted(m_path);
    ChooseStreams();
    StartClock();
    return m_video || m_audio;
}

// These files tell when pictures are shown, not when they are decoded. Of slow ones FFmpeg finds no start then.
bool FFmpegReader::IsMatroska() const
{
    return std::strstr(m_file->iformat->name, "matroska");
}

bool FFmpegReader::IsFlash() const
{
    return std::strcmp(m_file->iformat->name, "swf") == 0;
}

bool FFmpegReader::TakeLengthOfFlash()
{
    SwfFile flash;
    if (!flash.Read(m_path))
        return false;
    m_file->duration = int64_t(flash.frameCount * double(AV_TIME_BASE) / (flash.frameRate > 0 ? flash.frameRate : 25));
    m_file->duration_estimation_method = AVFMT_DURATION_FROM_STREAM;
    return true;
}

static bool IsPicture(const AVStream& stream)
{
    return stream.disposition & (AV_DISPOSITION_ATTACHED_PIC | AV_DISPOSITION_TIMED_THUMBNAILS);
}

// Some formats of films hold photos as well.
static bool IsPhoto(const AVFormatContext& file, const AVStream& stream)
{
    const AVDictionaryEntry* const brand = FFmpeg().av_dict_get(file.metadata, "major_brand", nullptr, 0);
    const bool may_be_photo =
        std::strcmp(file.iformat->name, "gif") == 0 || (brand && std::strcmp(brand->value, "avif") == 0);
    return may_be_photo && stream.nb_frames == 1;
}

void FFmpegReader::ChooseStreams()
{
    const int video = FFmpeg().av_find_best_stream(m_file, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    int audio = platform::FindBestSound(*m_file);
    if (audio < 0)
        audio = m_late_sound = platform::FindLateSound(*m_file);
    m_audio = audio >= 0 ? m_file->streams[audio] : nullptr;
    m_video = video >= 0 ? m_file->streams[video] : nullptr;
    if (m_video && IsPicture(*m_video)) {
        const std::span streams(m_file->streams, m_file->nb_streams);
        const auto film = std::ranges::find_if(streams, [](const AVStream* stream) {
            return stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && !IsPicture(*stream);
        });
        m_video = film != streams.end() ? *film : nullptr;
    }
    if (m_video && IsPhoto(*m_file, *m_video))
        m_video = nullptr;
}

bool FFmpegReader::IsRecording() const
{
    return m_file->iformat->flags & AVFMT_TS_DISCONT;
}

void FFmpegReader::StartClock()
{
    FilmClock::Rules rules;
    rules.start = ToMicroseconds(m_file->start_time, kMicroseconds);
    m_file_start = rules.start.value_or(0);
    const auto first_picture = m_video ? ToMicroseconds(m_video->start_time, m_video->time_base) : std::nullopt;
    if (rules.start && first_picture && std::abs(*first_picture - *rules.start) <= kLongestRunUp)
        rules.start = first_picture;
    rules.isRecording = IsRecording();
    rules.lateStream = m_late_sound;
    if (IsMatroska()) {
        rules.mostReordered = kMostDelayedPictures;
    } else {
        const AVRational rate = m_video ? m_video->r_frame_rate : AVRational{0, 0};
        rules.stepBack = rate.num > 0 ? int64_t(3) * AV_TIME_BASE * rate.den / rate.num : 1;
    }
    m_latest = m_file_start + GetStatedDuration().value_or(kLongestFilm) + kLongestExcess;
    m_start = rules.start.value_or(0);
    m_clock = FilmClock(rules);
    std::vector<FilmClock::Part> parts = RecallParts(m_path);
    m_knows_joints = !parts.empty();
    if (m_knows_joints)
        m_clock.SetParts(std::move(parts));
    if (!HasTimes())
        m_key_pictures = RecallKeyPictures(m_path);
}

// Of recordings FFmpeg only guesses it.
std::optional<int64_t> FFmpegReader::GetStatedDuration() const
{
    const bool is_stated = m_file->duration > 0 && m_file->duration_estimation_method == AVFMT_DURATION_FROM_STREAM;
    if (!is_stated || IsRecording() || m_file->duration > kLongestFilm)
        return {};
    if (m_video && m_video->nb_frames > FFmpeg().avio_size(m_file->pb)) // its writer couldn't go back to the header
        return {};
    const std::span streams(m_file->streams, m_file->nb_streams);
    if (std::ranges::any_of(streams, [](const AVStream* stream) { return platform::HasUnknownLength(*stream); }))
        return {};
    return m_file->duration;
}

AVStream* FFmpegReader::FindAudioStream(int selector) const
{
    if (selector == -1)
        return m_audio;
    AVStream* at_place = nullptr;
    int place = 0;
    for (AVStream* stream : std::span(m_file->streams, m_file->nb_streams)) {
        if (stream->codecpar->codec_type != AVMEDIA_TYPE_AUDIO)
            continue;
        if (stream->id == selector)
            return stream;
        if (place++ == selector)
            at_place = stream;
    }
    return at_place ? at_place : m_audio;
}

bool FFmpegReader::IsProtected() const
{
    if (!m_video || m_is_encrypted)
        return m_is_encrypted;
    const uint32_t tag = m_video->codecpar->codec_tag;
    return tag == MKTAG('d', 'r', 'm', 'i') || tag == MKTAG('d', 'r', 'm', 's') || tag == MKTAG('e', 'n', 'c', 'v') ||
           FFmpeg().av_stream_get_side_data(m_video, AV_PKT_DATA_ENCRYPTION_INIT_INFO, nullptr) ||
           FFmpeg().av_dict_get(m_video->metadata, "enc_key_id", nullptr, 0);
}

int FFmpegReader::GetRotation() const
{
    const uint8_t* const told =
        m_video ? FFmpeg().av_stream_get_side_data(m_video, AV_PKT_DATA_DISPLAYMATRIX, nullptr) : nullptr;
    if (!told)
        return 0;
    std::array<int32_t, 9> matrix;
    std::memcpy(matrix.data(), told, sizeof matrix);
    // People who film themselves may have a mirror image. It tells no angle, and is upright without the mirror, too.
    if (double(matrix[0]) * matrix[4] < double(matrix[1]) * matrix[3])
        for (const size_t across : {0, 3})
            matrix[across] = -matrix[across];
    const double angle = FFmpeg().av_display_rotation_get(matrix.data());
    const int turned = std::isnan(angle) ? 0 : (360 - int(std::lround(angle))) % 360;
    return turned % 90 == 0 ? turned : 0;
}

double FFmpegReader::GetFrameRate() const
{
    AVRational rate = m_video->avg_frame_rate;
    if (!HasPictureTimes())
        rate = {m_video->time_base.den, m_video->time_base.num};
    if (rate.num <= 0 || rate.den <= 0)
        rate = m_video->r_frame_rate;
    const double pictures_a_second = rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 0;
    return pictures_a_second > 0.001 && pictures_a_second < 10000 ? pictures_a_second : 30;
}

bool FFmpegReader::HasPictureTimes() const
{
    return std::strcmp(m_file->iformat->name, "avi") != 0;
}

bool FFmpegReader::HasRunUp() const
{
    return m_start > m_file_start;
}

AVRational FFmpegReader::GetPixelAspect(AVFrame& picture) const
{
    return FFmpeg().av_guess_sample_aspect_ratio(m_file, m_video, &picture);
}

double FFmpegReader::GetShape() const
{
    const AVCodecParameters& codec = *m_video->codecpar;
    const AVRational pixel = FFmpeg().av_guess_sample_aspect_ratio(m_file, m_video, nullptr);
    const double shape = double(codec.width) / std::max(codec.height, 1) * (pixel.num > 0 ? av_q2d(pixel) : 1);
    return GetRotation() % 180 == 0 || shape <= 0 ? shape : 1 / shape;
}

std::optional<int64_t> FFmpegReader::GetStreamDurationMs(const AVStream& stream) const
{
    const std::optional<int64_t> duration = GetStatedDuration();
    if (!duration)
        return {};
    const std::optional<int64_t> begin = ToMicroseconds(stream.start_time, stream.time_base);
    const std::optional<int64_t> own = ToMicroseconds(stream.duration, stream.time_base);
    const int64_t end = (begin && own.value_or(0) > 0 ? *begin + *own : m_file_start + *duration) - m_start;
    return end > 0 ? std::optional(FilmTimeMs(end, kMicroseconds)) : std::nullopt;
}

// Leaving out a stream saves reading only where an index tells the place of each packet. Elsewhere the others tell how
// far the film is, and where recordings were joined.
void FFmpegReader::Follow(const AVStream& stream)
{
    m_followed = &stream;
    const bool has_index = std::strstr(m_file->iformat->name, "mp4");
    for (AVStream* other : std::span(m_file->streams, m_file->nb_streams)) {
        const bool is_needed = other == &stream || (!has_index && (other == m_video || other == m_audio));
        other->discard = is_needed ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }
}

void FFmpegReader::FindMissingTimes()
{
    m_file->flags |= AVFMT_FLAG_GENPTS;
}

// Without a time a packet comes when it is its turn.
void FFmpegReader::DropDamagedTimes(AVPacket& packet, const AVStream& stream) const
{
    const auto is_damaged = [&](int64_t time) {
        return ToMicroseconds(time, stream.time_base).value_or(INT64_MAX) > m_latest;
    };
    packet.pts = is_damaged(packet.pts) ? AV_NOPTS_VALUE : packet.pts;
    packet.dts = is_damaged(packet.dts) ? AV_NOPTS_VALUE : packet.dts;
    packet.duration = is_damaged(packet.duration) ? 0 : packet.duration;
    const bool has_both = packet.pts != AV_NOPTS_VALUE && packet.dts != AV_NOPTS_VALUE;
    const auto longest_delay = std::max(double(kLongestDelay) / AV_TIME_BASE / av_q2d(stream.time_base),
        double(kMostDelayedPictures) * double(packet.duration));
    if (IsRecording() && has_both && std::abs(double(packet.pts - packet.dts)) > longest_delay)
        packet.pts = AV_NOPTS_VALUE;
}

FFmpegReader::Result FFmpegReader::ReadPacket(AVPacket& packet)
{
    const int result = FFmpeg().av_read_frame(m_file, &packet);
    if (result == AVERROR(EAGAIN)) // still in a hole, behind which a recording goes on
        return Result::Other;
    if (result == AVERROR(ENOMEM))
        return FailToRead(result);
    if (result < 0) {
        const int error = m_file->pb ? m_file->pb->error : 0;
        m_gaps.Add(m_size); // the last of several files may hold nothing at all
        // Where an FTP server breaks off, the desktop's folder of it tells no error: the file seems to end there.
        if (m_file->pb && m_file->pb->eof_reached && m_file->pb->pos < m_size_at_first)
            return FailToRead(AVERROR(EIO));
        return error == 0 || error == AVERROR_EOF ? Result::End : FailToRead(error);
    }
    // FFmpeg reads the start of a further file again and again when what follows there can't be read.
    if (m_size > 0 && packet.pos >= m_size) {
        FFmpeg().av_packet_unref(&packet);
        return FailToRead(AVERROR(EIO));
    }
    m_gaps.Add(packet.pos);
    const AVStream* stream = m_file->streams[packet.stream_index];
    if (stream->discard == AVDISCARD_ALL)
        return Result::Other;
    m_is_encrypted |=
        stream == m_video && FFmpeg().av_packet_get_side_data(&packet, AV_PKT_DATA_ENCRYPTION_INFO, nullptr);

    DropDamagedTimes(packet, *stream);
    if (const auto time = ToMicroseconds(packet.dts != AV_NOPTS_VALUE ? packet.dts : packet.pts, stream->time_base)) {
        const int64_t duration = ToMicroseconds(packet.duration, stream->time_base).value_or(0);
        const bool is_unseen = packet.flags & AV_PKT_FLAG_DISCARD;
        const auto offset = is_unseen ? std::optional(m_clock.GetOffsetOfUnseen(packet.stream_index))
                                      : m_clock.GetOffset({packet.stream_index, *time, duration, packet.pos});
        m_reached = offset && !is_unseen ? *time + *offset : m_reached;
        const int64_t ticks = FFmpeg().av_rescale_q(offset.value_or(0), kMicroseconds, stream->time_base);
        packet.pts = offset && packet.pts != AV_NOPTS_VALUE ? packet.pts + ticks : AV_NOPTS_VALUE;
        packet.dts = offset && packet.dts != AV_NOPTS_VALUE ? packet.dts + ticks : AV_NOPTS_VALUE;
    }
    if (stream == m_followed)
        m_last_position = std::max(m_last_position, packet.pos);
    return stream == m_followed && !IsTorn(packet) ? Result::Packet : Result::Other;
}

FFmpegReader::Result FFmpegReader::FailToRead(int error)
{
    m_failure_reason = LFormat("The file \"%s\" could not be read to its end: %s.", m_path, DescribeFFmpegError(error));
    return Result::Failed;
}

// A seek into a recording ends between the pieces of a packet. The last of them passes for a whole one and takes the
// next one's time; all is well again where the file states a time itself.
bool FFmpegReader::IsTorn(const AVPacket& packet)
{
    if (m_torn_packets > 0 && packet.pos >= 0)
        --m_torn_packets;
    return m_torn_packets > 0;
}

int64_t FFmpegReader::ToStreamTime(int64_t milliseconds, const AVStream& stream) const
{
    const int64_t time = milliseconds * 1000;
    const int64_t offset = m_clock.GetParts()[m_clock.FindPartAt(time)].offset;
    return FFmpeg().av_rescale_q(time - offset, kMicroseconds, stream.time_base);
}

bool FFmpegReader::CanSeek() const
{
    return !IsFlash() && (HasTimes() || m_followed == m_video);
}

bool FFmpegReader::HasTimes() const
{
    const bool has_only_pictures = m_video && m_file->iformat->flags & AVFMT_NOTIMESTAMPS;
    return (m_file->start_time != AV_NOPTS_VALUE || IsMatroska()) && !has_only_pictures;
}

KeyPictures::Place FFmpegReader::FindKeyPicture(int64_t time) const
{
    return m_key_pictures.FindBefore(FFmpeg().av_rescale_q(time * 1000, kMicroseconds, m_video->time_base));
}

bool FFmpegReader::Seek(int64_t time)
{
    if (!CanSeek())
        return false;
    if (!HasTimes()) {
        const KeyPictures::Place place = FindKeyPicture(time);
        m_counted_time = 1000 * av_q2d(m_video->time_base) * double(place.time);
        return FFmpeg().av_seek_frame(m_file, -1, place.position, AVSEEK_FLAG_BYTE) >= 0;
    }
    if (m_knows_joints ? !SeekByHalves(time) : !SeekByTime(time))
        return false;
    m_clock.Seek(time * 1000);
    const bool is_sound = m_followed->codecpar->codec_type == AVMEDIA_TYPE_AUDIO;
    m_torn_packets = is_sound && IsRecording() && time > 0 ? 2 : 0;
    return true;
}

// Indexes are made for pictures: a search for sound could read the whole file.
bool FFmpegReader::SeekByTime(int64_t time)
{
    const AVStream* guide = m_video ? m_video : m_followed;
    const int64_t target = ToStreamTime(time, *guide);
    if (IsRecording() && time == 0 && FFmpeg().av_seek_frame(m_file, -1, 0, AVSEEK_FLAG_BYTE) >= 0)
        return true;
    return FFmpeg().av_seek_frame(m_file, guide->index, target, AVSEEK_FLAG_BACKWARD) >= 0 ||
           FFmpeg().av_seek_frame(m_file, guide->index, target, 0) >= 0;
}

// Where recordings were joined, the same times may come again.
bool FFmpegReader::SeekByHalves(int64_t time)
{
    const std::vector<FilmClock::Part>& parts = m_clock.GetParts();
    const size_t part = m_clock.FindPartAt(time * 1000);
    int64_t begin = parts[part].position;
    int64_t end = part + 1 < parts.size() ? parts[part + 1].position : FFmpeg().avio_size(m_file->pb);
    while (time > 0 && end - begin > kSmallStep) {
        const int64_t middle = begin + (end - begin) / 2;
        const std::optional<int64_t> there = FindTimeAfter(middle, end, parts[part].offset);
        (there && *there <= time * 1000 ? begin : end) = middle;
    }
    return FFmpeg().av_seek_frame(m_file, -1, begin, AVSEEK_FLAG_BYTE) >= 0;
}

// When the next packet is decoded, in microseconds of the film. None when the part is over before it comes.
std::optional<int64_t> FFmpegReader::FindTimeAfter(int64_t position, int64_t end, int64_t offset)
{
    const AVStream* guide = m_video ? m_video : m_followed;
    const platform::FFmpegPtr<AVPacket> packet(FFmpeg().av_packet_alloc());
    if (FFmpeg().av_seek_frame(m_file, -1, position, AVSEEK_FLAG_BYTE) < 0)
        return {};
    const auto read = [&] {
        int result = AVERROR(EAGAIN);
        while (result == AVERROR(EAGAIN)) // in a hole
            result = FFmpeg().av_read_frame(m_file, packet.get());
        return result >= 0;
    };
    while (read() && packet->pos < end) {
        const std::optional<int64_t> time = ToMicroseconds(packet->dts, guide->time_base);
        const bool is_found = time && packet->pos >= 0 && packet->stream_index == guide->index;
        FFmpeg().av_packet_unref(packet.get());
        if (is_found)
            return *time + offset;
    }
    return {};
}

void FFmpegReader::RememberJoints() const
{
    const bool has_places = IsRecording() && !(m_file->iformat->flags & AVFMT_NO_BYTE_SEEK);
    if (has_places && m_clock.GetParts().size() > 1)
        RememberParts(m_path, m_clock.GetParts());
}

std::optional<int64_t> FFmpegReader::FindForeignPart(int64_t end) const
{
    constexpr size_t kMostParts = 20; // bad reception makes as many as one likes
    if (!IsRecording() || m_file->iformat->flags & AVFMT_NO_BYTE_SEEK)
        return {};
    const std::vector<FilmClock::Part>& parts = m_clock.GetParts();
    for (size_t part = 1; part < std::min(parts.size(), kMostParts); ++part) {
        if (!GoesOnAt(parts[part].position))
            return parts[part].begin / 1000;
    }
    const int64_t rest = FFmpeg().avio_size(m_file->pb) - m_last_position;
    return rest > kSmallStep && !GoesOnAt(m_last_position + rest / 2) ? std::optional(end) : std::nullopt;
}

bool FFmpegReader::HasHole() const
{
    if (!IsRecording())
        return HasEmptyPicture();
    std::vector<std::string> files = FindFurtherDvdFiles(m_path);
    files.insert(files.begin(), m_path);
    return m_gaps.HoldZeros(files, GetBytesOfHalfASecond()) || HasLostEndInside(files);
}

int64_t FFmpegReader::GetBytesOfHalfASecond() const
{
    constexpr int64_t kLeast = 250; // the times of a damaged film may jump by days
    const int64_t half_seconds = std::max<int64_t>(m_reached, 0) / (AV_TIME_BASE / 2) + 1;
    return std::max(FFmpeg().avio_size(m_file->pb) / half_seconds, kLeast);
}

bool FFmpegReader::HasEncryptedPart() const
{
    return std::strcmp(m_file->iformat->name, "mpegts") == 0 && m_gaps.HoldEncryption(m_path, GetBytesOfHalfASecond());
}

// Other films have an index that tells where their pictures begin. It may end where the hole begins.
bool FFmpegReader::HasEmptyPicture() const
{
    if (!m_video || !HasTimes() || m_video->codecpar->codec_id == AV_CODEC_ID_RAWVIDEO) // which may be black
        return false;
    const int64_t pixels = int64_t(m_video->codecpar->width) * m_video->codecpar->height;
    std::vector<int64_t> places;
    int64_t end = 0; // of the last one
    for (int i = 0; i < FFmpeg().avformat_index_get_entries_count(m_video); ++i) {
        const AVIndexEntry& picture = *FFmpeg().avformat_index_get_entry(m_video, i);
        if (picture.size >= 3 * pixels) // it isn't encoded, either
            return false;
        places.push_back(picture.pos);
        end = std::max(end, picture.pos + picture.size);
    }
    if (LIsEmptyAtAny(m_path, places))
        return true;
    if (m_audio && FFmpeg().av_get_exact_bits_per_sample(m_audio->codecpar->codec_id) > 0) // silence is zeros there
        return false;
    const bool has_index = std::strcmp(m_file->iformat->name, "flv") != 0;
    return LHasHole(m_path, has_index ? end : 0, std::max<int64_t>(FFmpeg().avio_size(m_file->pb) / 100, 64 << 10));
}

// A file of a DVD ends anywhere, but the next one goes on there.
bool FFmpegReader::HasLostEndInside(const std::vector<std::string>& files) const
{
    const std::vector<FilmClock::Part>& parts = m_clock.GetParts();
    int64_t joint = 0;
    for (size_t file = 0; file + 1 < files.size(); ++file) {
        std::error_code unknown;
        joint += int64_t(std::filesystem::file_size(files[file], unknown));
        for (size_t part = 1; part < parts.size(); ++part) {
            const bool is_later = parts[part].offset < parts[part - 1].offset;
            if (is_later && parts[part].position >= joint && parts[part].position < joint + 4 * kSmallStep)
                return true;
        }
    }
    return false;
}

// Those that have one decoder count as the same: from the middle of a film they can't be told apart.
static AVCodecID KindOf(AVCodecID codec)
{
    if (codec == AV_CODEC_ID_MPEG1VIDEO)
        return AV_CODEC_ID_MPEG2VIDEO;
    return codec == AV_CODEC_ID_MP1 || codec == AV_CODEC_ID_MP2 ? AV_CODEC_ID_MP3 : codec;
}

// FFmpeg looks at the streams of a file only once. False when others take their place there.
bool FFmpegReader::GoesOnAt(int64_t position) const
{
    int error;
    const platform::FFmpegPtr<AVFormatContext> rest =
        platform::OpenMediaFile(m_path, error, {.skipped = position, .further_files = FindFurtherDvdFiles(m_path)});
    if (!rest || FFmpeg().avformat_find_stream_info(rest.get(), nullptr) < 0)
        return true;
    const std::span streams(rest->streams, rest->nb_streams);
    return std::ranges::all_of(std::array{m_video, m_audio}, [&](const AVStream* own) {
        const auto is_alike = [&](const AVStream* other) {
            return own && other->codecpar->codec_type == own->codecpar->codec_type;
        };
        const auto is_same = [&](const AVStream* other) {
            return is_alike(other) && other->id == own->id &&
                   KindOf(other->codecpar->codec_id) == KindOf(own->codecpar->codec_id);
        };
        return std::ranges::none_of(streams, is_alike) || std::ranges::any_of(streams, is_same);
    });
}

// Some indexes know only what has been read. So the next key frame has to be known as well.
bool FFmpegReader::IsSameGroup(int64_t from, int64_t to) const
{
    if (!HasTimes())
        return FindKeyPicture(from).position == FindKeyPicture(to).position;
    AVStream* stream = m_video;
    const int entry = FFmpeg().av_index_search_timestamp(stream, ToStreamTime(to, *stream), AVSEEK_FLAG_BACKWARD);
    if (entry < 0 ||
        entry != FFmpeg().av_index_search_timestamp(stream, ToStreamTime(from, *stream), AVSEEK_FLAG_BACKWARD))
        return false;
    for (int next = entry + 1; next < FFmpeg().avformat_index_get_entries_count(stream); ++next) {
        if (FFmpeg().avformat_index_get_entry(stream, next)->flags & AVINDEX_KEYFRAME)
            return true;
    }
    return false;
}
