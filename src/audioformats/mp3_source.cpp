#include "audioformats/mp3_source.h"

#include "foundation/big_endian.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "sound/levels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

static constexpr int64_t kDecoderDelay = 529; // samples by which every decoder is late
static constexpr int64_t kFramesBetweenPlaces = 16;
static constexpr int kSettled = 4; // frames, before which encoders with a constant bit rate may have another

LMP3FileSource::LMP3FileSource(const std::string& path, bool scan_all) : LMP3FileSource(LOpenToRead(path), scan_all) {}

LMP3FileSource::LMP3FileSource(LFile file, bool scan_all)
    : LSeekableSource(44100, 1, kNoFirmPeak), m_window(std::move(file))
{
    Open(scan_all);
    if (m_window.Error() != 0 || !m_window.IsOpen())
        m_error = kSoundUnreadable;
}

void LMP3FileSource::Open(bool scan_all)
{
    const std::optional<LMP3Frame> first = m_window.FindFirstFrame(m_window.Start());
    if (!first) {
        m_error = kSoundCorrupt;
        return;
    }
    m_kind = first->header;
    SetSampleRate(m_kind.SampleRate());
    SetChannels(uint8_t(m_kind.Channels()));
    m_samples.resize(size_t(m_kind.Samples()) * m_kind.Channels());
    m_decoder = std::make_unique<LMP3DecoderState>(m_kind);

    const Tag tag = ReadTag(*first);
    m_delay = tag.delay;
    m_padding = tag.padding;
    m_audio_start = tag.is_there ? first->End() : first->start;
    EstimateFromFirstFrames(*first);
    const bool is_count_told = IsPlausible(tag);
    if (is_count_told) {
        m_is_variable = m_is_variable || tag.is_variable;
        m_frame_count = tag.frame_count;
        m_is_count_exact = true;
        m_constant_rate = 0;
    } else if (!m_is_variable && !IsSteady()) {
        m_is_variable = true;
        m_is_count_exact = false;
        m_constant_rate = 0;
    }
    m_next_place = m_audio_start;
    const bool is_count_calculated = !is_count_told && m_is_count_exact;
    if (!IsWholeFile(tag, *first) || scan_all || is_count_calculated)
        CountFrames();
    if (m_frame_count != tag.frame_count)
        m_padding = 0; // it has been cut off, or isn't at the end
    if (is_count_told)
        SetMissing((tag.frame_count - m_frame_count) * m_kind.Samples());
    SkipUndecodableStart();
}

LMP3FileSource::Tag LMP3FileSource::ReadTag(const LMP3Frame& frame)
{
    constexpr size_t kVbriStart = 36;
    constexpr int kExtension = 120; // behind the tag's beginning
    const std::span<const uint8_t> bytes = m_window.Read(frame.start, frame.header.Size());
    const size_t info_start = frame.header.SideInfoStart();
    const size_t start = 4 + frame.header.SideInfoSize(); // also when the frame has a checksum
    if (bytes.size() < std::max(start, kVbriStart) + 18)
        return {};
    const uint8_t* const vbri = bytes.data() + kVbriStart;
    if (memcmp(vbri, "VBRI", 4) == 0)
        return {
            .is_there = true, .is_variable = true, .frame_count = ReadBig32(vbri + 14), .size = ReadBig32(vbri + 10)};
    const uint8_t* const tag = bytes.data() + start;

    // An empty frame without a tag is the place that was kept for one.
    const bool is_variable = memcmp(tag, "Xing", 4) == 0;
    if (!is_variable && memcmp(tag, "Info", 4) != 0) {
        const std::span<const uint8_t> info = bytes.subspan(info_start, frame.header.SideInfoSize());
        return {.is_there = std::ranges::all_of(info, [](uint8_t byte) { return byte == 0; })};
    }

    constexpr uint32_t kHasFrameCount = 1, kHasSize = 2;
    Tag found{.is_there = true, .is_variable = is_variable};
    const uint32_t flags = ReadBig32(tag + 4);
    if (flags & kHasFrameCount)
        found.frame_count = ReadBig32(tag + 8);
    if ((flags & kHasFrameCount) && (flags & kHasSize))
        found.size = ReadBig32(tag + 12);
    if (bytes.size() < start + kExtension + 24)
        return found;
    for (const char* const encoder : {"LAME", "Lavc", "Lavf"}) {
        if (memcmp(tag + kExtension, encoder, 4) != 0)
            continue;
        const uint32_t both = ReadBig32(tag + kExtension + 21) >> 8;
        found.delay = int(both >> 12);
        found.padding = int(both & 0xFFF);
    }
    return found;
}

// A count that gives a possible bit rate.
bool LMP3FileSource::IsPlausible(const Tag& tag) const
{
    constexpr double kLowest = 8000, kHighest = 360000;
    if (tag.frame_count <= 0)
        return false;
    const double seconds = double(tag.frame_count) * m_kind.Samples() / m_kind.SampleRate();
    const int64_t size = tag.size > 0 ? tag.size : m_window.End() - m_audio_start; // pictures may follow the sound
    const double bit_rate = 8 * double(size) / seconds;
    return bit_rate >= kLowest && bit_rate <= kHighest;
}

// False when there is less than the tag or the file's size tells: the rest was cut off or never copied. Or more: others
// were joined to it.
bool LMP3FileSource::IsWholeFile(const Tag& tag, const LMP3Frame& first)
{
    constexpr int64_t kLastFrames = 8192; // bytes in which there are some
    const int64_t end = tag.size > 0 ? first.start + tag.size : m_window.End();
    const std::optional<LMP3Frame> last = m_window.FindFirstFrame(std::max(end - kLastFrames, first.start));
    const std::optional<LMP3Frame> behind = m_window.FindFirstFrame(end);
    m_changes_format = (last && !last->header.IsSameKind(m_kind)) || (behind && !behind->header.IsSameKind(m_kind));
    return last && !behind && end < m_window.End() + first.header.Size();
}

void LMP3FileSource::EstimateFromFirstFrames(const LMP3Frame& first)
{
    constexpr int kMostFrames = 50;
    int64_t bit_rates = 0;
    int count = 0;
    int previous = 0;
    bool is_padded = false;
    std::optional<LMP3Frame> frame = first;
    while (count < kMostFrames && (frame = m_window.FindNextFrame(m_kind, frame->End()))) {
        const LMP3FrameHeader& header = frame->header;
        m_is_variable = m_is_variable || (count >= kSettled && header.bit_rate != previous);
        is_padded = is_padded || header.is_padded;
        previous = header.bit_rate;
        bit_rates += previous;
        ++count;
    }
    const double bytes_per_bit_rate = 72. * m_kind.Granules() / m_kind.SampleRate();
    m_frame_size = bytes_per_bit_rate * (m_is_variable ? double(bit_rates) / count : previous);
    if (!m_is_variable && !is_padded)
        m_frame_size = std::floor(m_frame_size);
    m_frame_count = std::max<int64_t>(std::llround(double(m_window.End() - m_audio_start) / m_frame_size), 1);
    m_is_count_exact = !m_is_variable;
    m_constant_rate = m_is_variable ? 0 : previous;
}

// Also a variable bit rate is constant while a song begins silently. A few frames from all over the file show it.
bool LMP3FileSource::IsSteady()
{
    constexpr int kPlaces = 8;
    for (int place = 1; place <= kPlaces; place++) {
        const int64_t offset = m_audio_start + (m_window.End() - m_audio_start) * place / (kPlaces + 1);
        const std::optional<LMP3Frame> frame = m_window.FindFirstFrame(offset);
        if (frame && frame->header.IsSameKind(m_kind) && frame->header.bit_rate != m_constant_rate)
            return false;
    }
    return true;
}

void LMP3FileSource::CountFrames()
{
    m_frame_count = INT64_MAX;
    m_is_count_exact = true;
    m_constant_rate = 0;
    while (ReadNextFrame(false)) {
    }
    if (IsHole(m_next_place, m_window.End()))
        SetMissing(LSoundTime(double(m_window.End() - m_next_place) / m_frame_size * m_kind.Samples()));
    const std::optional<LMP3Frame> behind = m_window.FindFirstFrame(m_next_place);
    m_changes_format = m_changes_format || (behind && !behind->header.IsSameKind(m_kind));
    m_next = 0;
    m_next_place = m_audio_start;
}

// Reads the first frame with sound.
void LMP3FileSource::SkipUndecodableStart()
{
    while (ReadNextFrame(true)) {
        if (m_is_complete)
            return;
        ++m_undecodable;
    }
    m_error = kSoundCorrupt;
}

LSoundTime LMP3FileSource::GetLength() const
{
    return std::max<LSoundTime>((m_frame_count - m_undecodable) * m_kind.Samples() - m_delay - m_padding, 0);
}

int64_t LMP3FileSource::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    const int channels = GetChannels();
    const int64_t sample = place + kDecoderDelay + m_delay + m_undecodable * m_kind.Samples();
    const int64_t in_frame = sample % m_kind.Samples();
    const int64_t count = std::min(frames, m_kind.Samples() - in_frame);
    if (Load(sample / m_kind.Samples()))
        std::copy_n(m_samples.data() + in_frame * channels, count * channels, out);
    else
        std::fill_n(out, count * channels, 0.f);
    return count;
}

bool LMP3FileSource::Load(int64_t number)
{
    if (number == m_loaded)
        return true;
    if (number >= m_frame_count)
        return false;
    if (number != m_next)
        GoTo(number);
    while (m_next <= number) {
        if (!ReadNextFrame(true))
            return false;
    }
    return true;
}

// Goes a little before that frame, because it may need what stands there.
void LMP3FileSource::GoTo(int64_t number)
{
    constexpr int64_t kMostBefore = 23;
    const int64_t start = std::max<int64_t>(number - kMostBefore, 0);
    m_loaded = -1;
    m_decoder->ResetDecoder();

    const auto known = std::min<int64_t>(start / kFramesBetweenPlaces, int64_t(m_places.size()) - 1);
    m_next = std::max<int64_t>(known, 0) * kFramesBetweenPlaces;
    m_next_place = known < 0 ? m_audio_start : m_places[known];
    if (!m_is_variable && start - m_next > kFramesBetweenPlaces) {
        // The frame that begins within half a frame of the calculated place.
        const auto place = m_audio_start + int64_t((double(start) - 0.5) * m_frame_size);
        const std::optional<LMP3Frame> frame = m_window.FindFirstFrame(place);
        if (frame && frame->header.IsSameKind(m_kind) && frame->start < place + int64_t(m_frame_size) + 2) {
            m_next = start;
            m_next_place = frame->start;
        }
    }
    while (m_next < start && ReadNextFrame(false)) {
    }
}

bool LMP3FileSource::IsOverASecond(int64_t start, int64_t end) const
{
    return double(end - start) * m_kind.Samples() >= m_frame_size * m_kind.SampleRate();
}

// Whether something else has taken the place of the sound, as part of a photo where a memory card was repaired. Joined
// songs have their tags there.
bool LMP3FileSource::IsForeign(int64_t start, int64_t end)
{
    constexpr size_t kLookedAt = 4096; // behind what is left of the last frame
    if (!IsOverASecond(start, end))
        return false;
    const std::span<const uint8_t> bytes = m_window.Read(start, kLookedAt);
    return std::ranges::none_of(std::to_array<std::string_view>({"ID3", "TAG", "APETAGEX", "LYRICS"}),
        [bytes](std::string_view tag) { return !std::ranges::search(bytes, tag).empty(); });
}

// Whether over a second of sound has never arrived there: downloads leave zeros in its place, and memory cards ones.
bool LMP3FileSource::IsHole(int64_t start, int64_t end)
{
    constexpr size_t kLookedAt = 1024;
    if (!IsOverASecond(start, end))
        return false;
    const std::span<const uint8_t> bytes = m_window.Read(start, kLookedAt);
    const uint8_t nothing = !bytes.empty() && bytes[0] == 0xFF ? 0xFF : 0;
    return std::ranges::all_of(bytes, [nothing](uint8_t byte) { return byte == nothing; });
}

// False at the end of the stream, which is known then.
bool LMP3FileSource::ReadNextFrame(bool decode)
{
    const std::optional<LMP3Frame> frame =
        m_next < m_frame_count ? m_window.FindNextFrame(m_kind, m_next_place) : std::nullopt;
    if (m_window.Error() != 0)
        m_error = kSoundUnreadable;
    if (!frame || frame->End() > m_window.End()) {
        m_frame_count = std::min(m_frame_count, m_next);
        m_is_count_exact = true;
        return false;
    }
    m_has_gaps = m_has_gaps || (m_next > 0 && IsForeign(m_next_place, frame->start));
    if (m_next == int64_t(m_places.size()) * kFramesBetweenPlaces)
        m_places.push_back(frame->start);
    if (m_constant_rate != 0 && m_next > kSettled && frame->header.bit_rate != m_constant_rate) {
        m_constant_rate = 0;
        m_is_variable = true;
        m_is_count_exact = false;
    }
    if (decode) {
        const std::span<const uint8_t> bytes = m_window.Read(frame->start, frame->header.Size());
        m_is_complete = m_decoder->DecodeFrame(frame->header, bytes, m_samples.data());
        // Damage may sound as loud as a thousand songs: normalizing would leave nothing of the others.
        constexpr float kLoudest = 4;
        if (LGetPeakLevel(m_samples.data(), int64_t(m_samples.size()), 1) > kLoudest)
            std::ranges::fill(m_samples, 0.f);
        m_loaded = m_next;
    }
    ++m_next;
    m_next_place = frame->End();
    if (!m_is_count_exact && m_next > m_next_estimate)
        EstimateAgain();
    return true;
}

void LMP3FileSource::EstimateAgain()
{
    m_frame_size = double(m_next_place - m_audio_start) / double(m_next);
    const int64_t bytes_left = m_window.End() - m_next_place;
    const auto frames_left = int64_t(double(bytes_left) / m_frame_size);
    m_frame_count = m_next + std::max<int64_t>(frames_left, bytes_left > 0 ? 1 : 0);
    m_next_estimate = m_next + frames_left / 50;
}

LSoundSource LOpenMP3Source(const std::string& path, bool scan_all)
{
    return LSoundSource(std::make_shared<LMP3FileSource>(path, scan_all));
}

bool LIsMP3File(const std::string& path)
{
    return LStrToLower(LGetFileExtension(path)) == ".mp3" &&
           LMP3FileWindow(LOpenToRead(path)).FindFirstFrame(0).has_value();
}
