/*
 * Encodes subtitle tracks, styled, plain or as bitmaps, into packets for the streams of a film
 * file. AddStreams opens one encoder for each track, picking a codec that the file accepts, and
 * registers it with the writer. After that, Produce walks through a track as the film's time
 * advances and has Encode turn the next item that is due into a packet. Streams and tracks share
 * their numbers, and each stream remembers how far it has come. Times are milliseconds throughout.
 */
#include "media/filewriter/film_subtitles.h"

#include "foundation/texts/format.h"
#include "media/ffmpeg_errors.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <array>

using platform::FFmpeg;

namespace {

// In the order in which they are tried.
struct Encoder {
    SubtitleTrack::Kind kind;
    const char* name;
};
constexpr Encoder kEncoders[] = {
    {SubtitleTrack::kStyledText, "ssa"},
    {SubtitleTrack::kStyledText, "mov_text"},
    {SubtitleTrack::kStyledText, "webvtt"},
    {SubtitleTrack::kText, "text"},
    {SubtitleTrack::kText, "mov_text"},
    {SubtitleTrack::kText, "webvtt"},
    {SubtitleTrack::kBitmap, "dvdsub"},
};

// FFmpeg takes every text as a line of styled ones, below this.
constexpr const char* kPlainStyle =
    "[Script Info]\n"
    "ScriptType: v4.00+\n"
    "PlayResX: 384\n"
    "PlayResY: 288\n"
    "\n"
    "[V4+ Styles]\n"
    "Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, "
    "Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, "
    "MarginV, Encoding\n"
    "Style: Default,Arial,16,&Hffffff,&Hffffff,&H0,&H0,0,0,0,0,100,100,0,0,1,1,0,2,10,10,10,0\n"
    "\n"
    "[Events]\n"
    "Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\n";

std::string MakeStyledLine(const std::string& text)
{
    // Eight fields come before the text, and the style named here is the one that kPlainStyle
    // defines. A line break within the text becomes \N, so a break of \r\n leaves a single \N.
    std::string line = "0,0,Default,,0,0,0,,";
    for (const char letter : text) {
        if (letter == '\n')
            line += "\\N";
        else if (letter != '\r')
            line += letter;
    }
    return line;
}

} // namespace

struct FilmSubtitles::Stream {
    platform::FFmpegPtr<AVCodecContext> encoder;
    size_t next = 0; // subtitle
};

FilmSubtitles::FilmSubtitles(LPtr<SubtitleTrackSet> subtitles, const LImageFormat& film)
    : m_subtitles(std::move(subtitles)), m_film(film)
{
}

FilmSubtitles::~FilmSubtitles() = default;

int FilmSubtitles::GetStreamCount() const
{
    return int(m_streams.size());
}

bool FilmSubtitles::AddStreams(FFmpegWriter& file)
{
    for (const SubtitleTrack& track : m_subtitles->tracks) {
        if (!Open(track, file))
            return false;
        // Open has just appended this stream, so it has the highest number. That is also the
        // track's place in the list, on which Produce relies.
        file.AddStream(
            ContainerWriter::kFirstSubPicture + GetStreamCount() - 1, *m_streams.back()->encoder, track.title);
    }
    return true;
}

static const AVCodec* FindEncoder(SubtitleTrack::Kind kind, const FFmpegWriter& file)
{
    // The first encoder that FFmpeg has and the file accepts wins: a file that refuses ssa can
    // still get mov_text or webvtt. Null means that none will do.
    for (const Encoder& encoder : kEncoders) {
        const AVCodec* const codec =
            encoder.kind == kind ? FFmpeg().avcodec_find_encoder_by_name(encoder.name) : nullptr;
        if (codec && file.CanHave(codec->id))
            return codec;
    }
    return nullptr;
}

bool FilmSubtitles::Open(const SubtitleTrack& track, const FFmpegWriter& file)
{
    const AVCodec* const codec = FindEncoder(track.kind, file);
    if (!codec) {
        m_failure_reason = LFormat("Files of this kind can't have the subtitles \"%s\".", track.title);
        return false;
    }
    auto stream = std::make_unique<Stream>();
    stream->encoder.reset(FFmpeg().avcodec_alloc_context3(codec));
    AVCodecContext& encoder = *stream->encoder;
    encoder.time_base = {1, 1000};
    if (track.kind == SubtitleTrack::kBitmap) {
        const auto first =
            std::ranges::find_if(track.items, [](const SubtitleItem& item) { return item.image != nullptr; });
        // The encoder gets one size for the whole track, that of the first item with an image. A
        // track without images gets the film's size.
        const LImageFormat& size = first != track.items.end() ? first->image->GetFormat() : m_film;
        encoder.width = size.width;
        encoder.height = size.height;
    } else {
        const std::string header = track.header.empty() ? kPlainStyle : track.header;
        // The context owns its header and frees it with FFmpeg's own functions, so it needs a copy
        // from av_strdup and not a pointer into the string.
        encoder.subtitle_header = reinterpret_cast<uint8_t*>(FFmpeg().av_strdup(header.c_str()));
        encoder.subtitle_header_size = int(header.size());
    }
    const int error = FFmpeg().avcodec_open2(&encoder, codec, nullptr);
    if (error < 0) {
        m_failure_reason =
            LFormat("The encoder for the subtitles \"%s\" doesn't open: %s.", track.title, DescribeFFmpegError(error));
        return false;
    }
    m_streams.push_back(std::move(stream));
    return true;
}

// Gives one packet at most per call. Items have to be sorted by their start, because the loop
// stops at the first one that lies after the time. False means that nothing is due or that
// encoding has failed, and a failure leaves its reason behind.
bool FilmSubtitles::Produce(int stream, int64_t time, EncodedPacket& packet)
{
    Stream& own = *m_streams[stream];
    const SubtitleTrack& track = m_subtitles->tracks[stream];
    while (own.next < track.items.size() && track.items[own.next].start <= time) {
        const SubtitleItem& item = track.items[own.next++];
        const bool has_content = track.kind == SubtitleTrack::kBitmap ? item.image != nullptr : !item.text.empty();
        // Items without content or duration are skipped for good, as next has already moved on.
        // This also keeps end - start positive for the unsigned end_display_time in Encode.
        if (has_content && item.end > item.start)
            return Encode(own, track, item, packet);
    }
    return false;
}

bool FilmSubtitles::Encode(Stream& stream, const SubtitleTrack& track, const SubtitleItem& item, EncodedPacket& packet)
{
    constexpr size_t kLargest = 900'000;
    // The pixels are numbers into this table: 0 is transparent, 1 white, 2 black, and 3 black at
    // half opacity. The places after them stay 0.
    constexpr std::array<uint32_t, AVPALETTE_COUNT> kColors = {0, 0xFFFFFFFF, 0xFF000000, 0x80000000}; // as on DVDs
    // It is declared out here because rect.ass points into it until the encoder has run.
    std::string line;
    AVSubtitleRect rect = {};
    if (track.kind == SubtitleTrack::kBitmap) {
        rect.type = SUBTITLE_BITMAP;
        rect.w = item.image->GetWidth();
        rect.h = item.image->GetHeight();
        rect.nb_colors = 4;
        rect.data[0] = const_cast<uint8_t*>(item.image->GetData()); // only read
        rect.linesize[0] = int(item.image->GetStride());
        rect.data[1] = reinterpret_cast<uint8_t*>(const_cast<uint32_t*>(kColors.data()));
        rect.linesize[1] = AVPALETTE_SIZE;
    } else {
        line = track.kind == SubtitleTrack::kStyledText ? item.text : MakeStyledLine(item.text);
        rect.type = SUBTITLE_ASS;
        rect.ass = line.data();
    }
    AVSubtitleRect* rects[] = {&rect};
    AVSubtitle subtitle = {};
    subtitle.format = track.kind == SubtitleTrack::kBitmap ? 0 : 1;
    subtitle.num_rects = 1;
    subtitle.rects = rects;
    subtitle.end_display_time = uint32_t(item.end - item.start);

    // The encoder can't enlarge its buffer, so it gets ample room first, and the packet is cut to
    // the size really used afterwards.
    packet.data.resize(kLargest);
    const int size =
        FFmpeg().avcodec_encode_subtitle(stream.encoder.get(), packet.data.data(), int(kLargest), &subtitle);
    if (size <= 0) {
        m_failure_reason =
            LFormat("A subtitle of \"%s\" can't be encoded: %s.", track.title, DescribeFFmpegError(size));
        return false;
    }
    packet.data.resize(size_t(size));
    // The AVSubtitle holds just the duration, so the packet is what says when the subtitle
    // appears.
    packet.pts = packet.dts = item.start;
    packet.duration = item.end - item.start;
    packet.timeBase = {1, 1000};
    packet.flags = EncodedPacket::kKeyFrame;
    return true;
}
