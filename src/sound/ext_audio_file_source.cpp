#include "sound/ext_audio_file_source.h"

#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/little_endian.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/ffmpeg_sound_decoder.h"
#include "sound/levels.h"
#include "sound/missing_end.h"
#include "sound/pcm_file_source.h"
#include "sound/seekable_source.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

using platform::FFmpegPtr;

// So much before a place has to be decoded to get the samples there that reading straight through gives.
static constexpr LSoundTime kRunUp = 8192;

namespace {

class LExtAudioFileSource : public LSeekableSource {
public:
    LExtAudioFileSource(const std::string& path, LTaskProgress& progress);

    bool HasGaps() const override { return m_has_gaps || (m_decoder && m_decoder->HasGaps()); }
    LSoundTime GetLength() const override { return m_length; }

private:
    uint8_t OpenFile();
    uint8_t Open();
    int64_t PlainBits() const;
    LSoundTime StatedLength() const;
    bool IsStatedOfSound() const;
    bool IsRowOfPackets() const;
    int64_t FileDuration() const;
    LSoundTime MeasureLength(LTaskProgress& progress);
    bool HasWholeFile(LTaskProgress& progress);
    bool IsStatedEnd(LSoundTime stated, LSoundTime length) const;
    bool HasHole(LSoundTime length) const;
    LSoundTime WithoutPadding(LSoundTime length) const;
    LSoundTime CountFrames(LTaskProgress& progress);
    LSoundTime DecodeToEnd(LTaskProgress& progress);

    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;
    bool HasDecoded();
    bool ReadPacket();
    void GoTo(LSoundTime frame);
    bool SeekBefore(LSoundTime frame);
    void ForgetDecoded(LSoundTime next);

    int64_t FramesLeft() const { return int64_t(m_block.samples.size()) / m_decoder->GetChannels() - m_used; }
    void Use(int64_t frames)
    {
        m_used += frames;
        m_decoded += frames;
    }

    const std::string m_path;
    const platform::FFmpegLibrary* const m_ffmpeg;
    FFmpegPtr<AVPacket> m_packet;
    FFmpegPtr<AVFormatContext> m_file;
    AVStream* m_stream = nullptr;
    std::unique_ptr<FFmpegSoundDecoder> m_decoder;

    LSoundTime m_length = 0;
    bool m_has_gaps = false;
    bool m_needs_decoding = false; // packets don't tell their places, or recordings of other kinds are joined to it

    FFmpegSoundDecoder::Block m_block; // what was decoded last
    int64_t m_used = 0;                // frames of it that are behind us
    LSoundTime m_decoded = 0;          // the position of those that follow
    LSoundTime m_first_time = 0;       // the stream's time at position 0
    int64_t m_first_place = 0;         // in the file, of the first packet
    bool m_is_draining = false;        // the file has ended, the decoder may still have samples
    bool m_has_ended = false;
};

LExtAudioFileSource::LExtAudioFileSource(const std::string& path, LTaskProgress& progress)
    : LSeekableSource(44100, 2, kNoFirmPeak), m_path(path), m_ffmpeg(platform::GetFFmpegLibrary())
{
    m_error = Open();
    if (m_error != kSoundHealthy)
        return;
    SetSampleRate(m_decoder->GetSampleRate());
    SetChannels(m_decoder->GetChannels());
    m_peak = m_decoder->GetPeak();
    if (m_error == kSoundHealthy)
        m_length = MeasureLength(progress);
    if (m_error != kSoundHealthy)
        return;
    m_length = WithoutPadding(m_length);
    if (GetMissing() == 0) {
        const bool never_ends_in_zeros = IsRowOfPackets() || strcmp(m_file->iformat->name, "avi") == 0;
        SetMissing(LSoundTime(double(m_length) * LFindMissingEnd(path, never_ends_in_zeros)));
    }
}

uint8_t LExtAudioFileSource::OpenFile()
{
    if (!m_ffmpeg)
        return kSoundNoCodec;
    m_decoder.reset();
    int error;
    m_file = platform::OpenMediaFile(m_path, error);
    if (!m_file)
        return error == AVERROR(ENOENT) || error == AVERROR(EACCES) || error == AVERROR(EIO) ? kSoundUnreadable
                                                                                             : kSoundFailed;
    if (m_file->probe_score < AVPROBE_SCORE_RETRY) // a guess by the name, or by a few bytes
        return kSoundFailed;
    if (m_ffmpeg->av_dict_get(m_file->metadata, "ASF_Protection_Type", nullptr, 0)) // songs that Windows has locked
        return kSoundEncrypted;
    m_ffmpeg->avformat_find_stream_info(m_file.get(), nullptr);
    int found = platform::FindBestSound(*m_file);
    if (found < 0) // in a recording of several stations, the one with pictures may be silent
        found = m_ffmpeg->av_find_best_stream(m_file.get(), AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0);
    if (found < 0)
        found = platform::FindLateSound(*m_file);
    if (found < 0)
        return kSoundMissing;
    for (unsigned i = 0; i < m_file->nb_streams; i++)
        m_file->streams[i]->discard = int(i) == found ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    m_stream = m_file->streams[found];
    return kSoundHealthy;
}

// The first samples are decoded here: only they tell rate and channels for sure, and that there is sound at all.
uint8_t LExtAudioFileSource::Open()
{
    if (const uint8_t error = OpenFile())
        return error;
    m_decoder = std::make_unique<FFmpegSoundDecoder>(*m_stream);
    if (m_decoder->GetError() != kSoundHealthy)
        return m_decoder->GetError();
    m_packet.reset(m_ffmpeg->av_packet_alloc());
    ForgetDecoded(0);
    if (!HasDecoded())
        return m_error != kSoundHealthy ? m_error : uint8_t(kSoundCorrupt);
    m_first_time = m_block.time.value_or(0);
    return kSoundHealthy;
}

// ASF tells only how long the whole file is, which FFmpeg repeats for each stream.
bool LExtAudioFileSource::IsStatedOfSound() const
{
    return m_stream->duration > 0 && strcmp(m_file->iformat->name, "asf") != 0;
}

// In AV_TIME_BASE. Where ASF's sound begins later than its pictures, FFmpeg adds that to the file's length.
int64_t LExtAudioFileSource::FileDuration() const
{
    return IsStatedOfSound() || m_stream->duration <= 0
               ? m_file->duration
               : m_ffmpeg->av_rescale_q(m_stream->duration, m_stream->time_base, AV_TIME_BASE_Q);
}

// Of a frame; 0 when they are packed.
int64_t LExtAudioFileSource::PlainBits() const
{
    return m_ffmpeg->av_get_exact_bits_per_sample(m_stream->codecpar->codec_id) * GetChannels();
}

// Nothing but the packets tells how long the sound is: several recordings may have been joined, of which only one is
// stated.
bool LExtAudioFileSource::IsRowOfPackets() const
{
    return StatedLength() == 0 || m_file->iformat->flags & AVFMT_TS_DISCONT;
}

// What the file says of its length; 0 when it says nothing and FFmpeg has guessed.
LSoundTime LExtAudioFileSource::StatedLength() const
{
    const bool is_guess = m_file->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE && PlainBits() == 0;
    const AVRational frame = {1, GetSampleRate()};
    if (is_guess || platform::HasUnknownLength(*m_stream))
        return 0;
    if (IsStatedOfSound()) {
        const LSoundTime stated = m_ffmpeg->av_rescale_q(m_stream->duration, m_stream->time_base, frame);
        const int64_t frame_size = PlainBits() / 8;
        const bool has_short_size = strcmp(m_file->iformat->name, "au") == 0 && frame_size > 0;
        return has_short_size ? LFindWholeSize(stated * frame_size, m_ffmpeg->avio_size(m_file->pb)) / frame_size
                              : stated;
    }
    return FileDuration() > 0 ? m_ffmpeg->av_rescale_q(FileDuration(), AV_TIME_BASE_Q, frame) : 0;
}

LSoundTime LExtAudioFileSource::MeasureLength(LTaskProgress& progress)
{
    const LSoundTime stated = StatedLength();
    if (IsRowOfPackets()) {
        // If a recording is alone, Ogg states its very last frame; of others FFmpeg has only seen when the last packets
        // begin.
        const LSoundTime counted = CountFrames(progress);
        m_has_gaps |= HasHole(counted);
        const bool is_exact = m_file && m_file->duration_estimation_method == AVFMT_DURATION_FROM_STREAM;
        if (stated == 0 || m_needs_decoding || !is_exact || counted > stated + GetSampleRate() ||
            m_error != kSoundHealthy)
            return counted;
    }

    // Some formats count what the encoder has put around the sound, and cut files tell what they once were.
    GoTo(std::max<LSoundTime>(stated - 1, 0));
    if (m_error == kSoundHealthy && strcmp(m_file->iformat->name, "mpc8") == 0) {
        const LSoundTime there = DecodeToEnd(progress); // FFmpeg states when the last packet begins
        if (stated - there >= GetSampleRate() && !progress.IsCancelled())
            SetMissing(stated - there);
        return there;
    }
    if (m_error != kSoundHealthy || HasDecoded())
        return stated;
    const LSoundTime there = m_block.samples.empty() ? CountFrames(progress) : m_decoded;
    constexpr LSoundTime kLongest = LSoundTime(1) << 40; // damaged files state anything
    if (m_error != kSoundHealthy || stated > kLongest)
        return there;
    // AVI files that were written into a pipe state anything; the size of others tells enough.
    const bool is_told =
        strcmp(m_file->iformat->name, "avi") != 0 && (PlainBits() == 0 || LIsToldSize(stated * PlainBits() / 8));
    if (is_told && stated - there >= GetSampleRate() && !IsStatedEnd(stated, there)) {
        if (IsRowOfPackets()) // the last of them is there and has told it
            m_has_gaps = true;
        else if (IsStatedOfSound() || !HasWholeFile(progress))
            SetMissing(stated - there);
        else
            m_has_gaps |= HasHole(there);
    }
    return there;
}

// Parts of long recordings, and what was recorded from a radio station, may state when they end on a clock that ran
// before their first sound.
bool LExtAudioFileSource::IsStatedEnd(LSoundTime stated, LSoundTime length) const
{
    const int64_t begin = std::max<int64_t>(m_file->start_time, 0);
    const LSoundTime end = length + m_ffmpeg->av_rescale_q(begin, AV_TIME_BASE_Q, {1, GetSampleRate()});
    return std::abs(stated - end) < GetSampleRate();
}

bool LExtAudioFileSource::HasHole(LSoundTime length) const
{
    const int64_t half_seconds = 2 * length / GetSampleRate() + 1;
    return m_file && LHasHole(m_path, m_first_place, m_ffmpeg->avio_size(m_file->pb) / half_seconds);
}

// Where only the file tells how long it is, its pictures may go on when the sound has ended: it is whole when anything
// in it reaches its end.
bool LExtAudioFileSource::HasWholeFile(LTaskProgress& progress)
{
    constexpr int64_t kLast = 10 * AV_TIME_BASE, kTolerance = AV_TIME_BASE;
    const int64_t begin = std::max<int64_t>(m_file->start_time, 0), end = begin + FileDuration();
    for (unsigned i = 0; i < m_file->nb_streams; i++)
        m_file->streams[i]->discard = AVDISCARD_DEFAULT;
    m_ffmpeg->av_seek_frame(m_file.get(), -1, std::max(end - kLast, begin), AVSEEK_FLAG_BACKWARD);
    int64_t reached = 0;
    for (int i = 1; reached < end - kTolerance && m_ffmpeg->av_read_frame(m_file.get(), m_packet.get()) >= 0; i++) {
        const AVRational time_base = m_file->streams[m_packet->stream_index]->time_base;
        if (m_packet->pts != AV_NOPTS_VALUE)
            reached = std::max(
                reached, m_ffmpeg->av_rescale_q(m_packet->pts + m_packet->duration, time_base, AV_TIME_BASE_Q));
        m_ffmpeg->av_packet_unref(m_packet.get());
        if (i % 1000 == 0 && progress.IsCancelled())
            break;
    }
    m_error = Open();
    return reached >= end - kTolerance;
}

// As FLAC tells it, where the file around it counts in milliseconds. 0 when it doesn't.
static LSoundTime LengthOfFlac(const AVCodecParameters& codec)
{
    constexpr int kLength = 13; // from the middle of that byte on
    if (codec.codec_id != AV_CODEC_ID_FLAC || codec.extradata_size < kLength + 5)
        return 0;
    return LSoundTime(codec.extradata[kLength] & 0x0F) << 32 | ReadBig32(codec.extradata + kLength + 1);
}

// FFmpeg knows only how many packets there are. 0 for older versions of the format.
static LSoundTime LengthOfMusepack(const std::string& path)
{
    constexpr std::string_view kBegin = "MPCKSH";
    constexpr size_t kChecksumAndVersion = 5;
    char bytes[64] = {};
    LOpenToRead(path).Read(bytes, sizeof bytes);
    if (!std::string_view(bytes, sizeof bytes).starts_with(kBegin))
        return 0;
    const char* next = bytes + kBegin.size();
    const auto take_number = [&next] {
        constexpr int kLongest = 9;
        LSoundTime number = 0;
        bool goes_on = true;
        for (int i = 0; goes_on && i < kLongest; i++, next++) {
            number = number << 7 | (*next & 0x7F);
            goes_on = *next & 0x80;
        }
        return number;
    };
    take_number(); // the header's size
    next += kChecksumAndVersion;
    const LSoundTime length = take_number();
    return length - take_number(); // silence before the sound
}

// What only fills the last packet would be a gap between two songs of an album. iTunes tells in a text of its own how
// many frames come before it. Other programs do so in an edit list, which may count in milliseconds; then the track
// knows better.
LSoundTime LExtAudioFileSource::WithoutPadding(LSoundTime length) const
{
    constexpr LSoundTime kMost = 4096;
    const AVCodecParameters& codec = *m_stream->codecpar;
    const LSoundTime exact = codec.codec_id == AV_CODEC_ID_MUSEPACK8 ? LengthOfMusepack(m_path) : LengthOfFlac(codec);
    if (exact > 0 && std::abs(exact - length) < kMost)
        return exact;
    const AVDictionaryEntry* const entry = m_ffmpeg->av_dict_get(m_file->metadata, "iTunSMPB", nullptr, 0);
    unsigned long long frames = 0;
    if (entry && sscanf(entry->value, "%*x %*x %*x %llx", &frames) == 1)
        return std::abs(LSoundTime(frames) - length) < kMost ? LSoundTime(frames) : length;

    const AVIndexEntry* const first = m_ffmpeg->avformat_index_get_entry(m_stream, 0);
    if (!strstr(m_file->iformat->name, "mp4") || m_stream->time_base.den != GetSampleRate() || !first)
        return length;
    int error;
    const FFmpegPtr<AVFormatContext> unedited = platform::OpenMediaFile(m_path, error, {.as_recorded = true});
    if (!unedited || unedited->nb_streams <= unsigned(m_stream->index))
        return length;
    const LSoundTime told = unedited->streams[m_stream->index]->duration + std::min<int64_t>(first->timestamp, 0);
    return std::abs(told - length) <= GetSampleRate() / 1000 ? told : length;
}

// What the header of a bare AAC or FLAC packet says of its rate and channels; 0 without one.
static uint32_t KindOf(const AVPacket& packet, AVCodecID codec)
{
    constexpr uint32_t kKnown = 0x10000;
    if (packet.size < 4 || packet.data[0] != 0xFF)
        return 0;
    if (codec == AV_CODEC_ID_AAC && (packet.data[1] & 0xF6) == 0xF0)
        return kKnown | (packet.data[2] & 0xFD) << 8 | (packet.data[3] & 0xC0);
    const int channels = packet.data[3] >> 4; // from 8 on two, in other ways
    return codec == AV_CODEC_ID_FLAC ? kKnown | (packet.data[2] & 0x0F) << 8 | (channels < 8 ? channels : 1) : 0;
}

// Whether a packet begins a recording of another kind than the one before: a radio station's advertisements, say.
static bool BeginsOther(
    const platform::FFmpegLibrary& ffmpeg, const AVPacket& packet, AVCodecID codec, int32_t sample_rate, uint32_t& kind)
{
    constexpr std::string_view kVorbisHeader = "\1vorbis"; // comes as a packet where another Ogg file is joined
    constexpr int kSampleRate = 12;
    if (packet.size >= 16 && memcmp(packet.data, kVorbisHeader.data(), kVorbisHeader.size()) == 0)
        return int32_t(ReadLittle32(packet.data + kSampleRate)) != sample_rate;
    if (ffmpeg.av_packet_get_side_data(&packet, AV_PKT_DATA_NEW_EXTRADATA, nullptr))
        return true;
    const uint32_t before = std::exchange(kind, KindOf(packet, codec));
    return before != 0 && kind != 0 && before != kind;
}

// Reading the packets alone takes a fraction of a second for an hour. Those of Shorten, and others where the sound
// changes its rate, don't tell how long they last.
LSoundTime LExtAudioFileSource::CountFrames(LTaskProgress& progress)
{
    const AVRational frame = {1, GetSampleRate()};
    LSoundTime frames = 0;
    int64_t ticks = 0, next_time = 0; // where durations are cut to milliseconds
    uint32_t kind = 0;
    m_error = OpenFile();
    for (int i = 1; m_error == kSoundHealthy && ReadPacket(); i++) {
        if (i == 1)
            m_first_place = std::max<int64_t>(m_packet->pos, 0);
        // The last packet of a short Vorbis file may last less than nothing, for which FFmpeg has no sign.
        const int64_t duration = int32_t(m_packet->duration), late = m_packet->pts - next_time;
        if (m_ffmpeg->av_rescale_q(1, m_stream->time_base, frame) <= 1) {
            frames += m_ffmpeg->av_rescale_q(duration, m_stream->time_base, frame);
        } else {
            ticks += duration + (std::abs(late) < duration / 2 ? late : 0); // what was cut off shows in the next time
            next_time = m_packet->pts + duration;
        }
        m_needs_decoding |= BeginsOther(*m_ffmpeg, *m_packet, m_stream->codecpar->codec_id, GetSampleRate(), kind);
        m_ffmpeg->av_packet_unref(m_packet.get());
        if (i % 1000 == 0 && progress.IsCancelled())
            break;
    }
    if (m_error != kSoundHealthy)
        return std::max<LSoundTime>(frames, 0); // not all of them
    frames += m_ffmpeg->av_rescale_q(ticks, m_stream->time_base, frame);
    m_needs_decoding |= frames <= 0; // the last page of an Ogg file may count less than nothing
    m_error = Open();
    if (!m_needs_decoding || m_error != kSoundHealthy)
        return std::max<LSoundTime>(frames, 0);
    return DecodeToEnd(progress);
}

LSoundTime LExtAudioFileSource::DecodeToEnd(LTaskProgress& progress)
{
    while (m_error == kSoundHealthy && HasDecoded() && !progress.IsCancelled())
        Use(FramesLeft());
    return m_decoded;
}

// The next packet of our stream.
bool LExtAudioFileSource::ReadPacket()
{
    bool is_behind_hole = false;
    int result;
    for (int64_t place = -1;;) {
        result = m_ffmpeg->av_read_frame(m_file.get(), m_packet.get());
        if (result >= 0 && m_packet->stream_index == m_stream->index) {
            m_has_gaps |= is_behind_hole;
            return true;
        }
        if (result >= 0) {
            m_ffmpeg->av_packet_unref(m_packet.get());
            continue;
        }
        const bool is_lost = result == AVERROR_INVALIDDATA || result == AVERROR(EAGAIN);
        if (!is_lost || !m_file->pb || m_file->pb->pos <= place)
            break;
        place = m_file->pb->pos; // the sound may go on behind what can't be understood
        is_behind_hole = true;
    }
    if (result == AVERROR(ENOMEM))
        m_error = kSoundNoMemory;
    else if (m_file->pb && m_file->pb->error < 0 && m_file->pb->error != AVERROR_EOF)
        m_error = kSoundUnreadable;
    return false;
}

// Whether there are samples at m_decoded. When the last block is used up, the next one is decoded.
bool LExtAudioFileSource::HasDecoded()
{
    while (!m_has_ended && FramesLeft() <= 0) {
        if (m_decoder->Receive(m_block)) {
            m_used = 0;
        } else if (m_decoder->GetError() != kSoundHealthy) {
            m_error = m_decoder->GetError();
            m_has_ended = true;
        } else if (m_is_draining) {
            m_has_ended = true;
        } else if (ReadPacket()) {
            m_decoder->Send(m_packet.get());
            m_ffmpeg->av_packet_unref(m_packet.get());
        } else {
            m_decoder->Send(nullptr);
            m_is_draining = true;
        }
    }
    return !m_has_ended;
}

void LExtAudioFileSource::ForgetDecoded(LSoundTime next)
{
    m_block.samples.clear();
    m_used = 0;
    m_decoded = next;
    m_is_draining = m_has_ended = false;
}

void LExtAudioFileSource::GoTo(LSoundTime frame)
{
    const bool is_near = frame >= m_decoded && frame - m_decoded <= 2 * kRunUp;
    if (!is_near && !SeekBefore(frame))
        m_error = Open(); // after a seek to the start, some decoders begin with other samples
    while (m_error == kSoundHealthy && m_decoded < frame && HasDecoded())
        Use(std::min(FramesLeft(), frame - m_decoded));
}

bool LExtAudioFileSource::SeekBefore(LSoundTime frame)
{
    if (m_needs_decoding || m_decoder->NeedsWhatIsBefore() || m_stream->codecpar->codec_id == AV_CODEC_ID_MUSEPACK8)
        return false;
    // FLAC packets in an Ogg file have wrong times after a seek.
    if (m_stream->codecpar->codec_id == AV_CODEC_ID_FLAC && strcmp(m_file->iformat->name, "ogg") == 0)
        return false;
    for (LSoundTime run_up = kRunUp; run_up < frame; run_up *= 4) {
        const int64_t time =
            m_ffmpeg->av_rescale_q(m_first_time + frame - run_up, {1, GetSampleRate()}, m_stream->time_base);
        if (m_ffmpeg->av_seek_frame(m_file.get(), m_stream->index, time, AVSEEK_FLAG_BACKWARD) < 0)
            return false;
        m_decoder->Flush();
        ForgetDecoded(frame);
        if (!HasDecoded())
            return true; // the file has been cut before that place
        if (!m_block.time)
            return false;
        m_decoded = *m_block.time - m_first_time;
        if (m_decoded <= frame)
            return true;
    }
    return false;
}

int64_t LExtAudioFileSource::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    const int channels = GetChannels();
    if (place != m_decoded && m_error == kSoundHealthy)
        GoTo(place);
    if (m_error != kSoundHealthy || !HasDecoded()) {
        m_has_gaps |= m_length - place > GetSampleRate(); // some state their length roughly
        std::fill_n(out, frames * channels, 0.f);
        return frames;
    }
    const int64_t count = std::min(frames, FramesLeft());
    std::copy_n(m_block.samples.data() + m_used * channels, count * channels, out);
    Use(count);
    return count;
}

} // namespace

LSoundSource LOpenExtAudioFileSource(const std::string& path, LTaskProgress& progress)
{
    return LSoundSource(std::make_shared<LExtAudioFileSource>(path, progress));
}
