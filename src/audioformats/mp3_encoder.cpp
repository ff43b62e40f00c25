/*
 * Encodes float samples as MP3 by calling LAME, which is loaded while the program runs. GetLibrary
 * opens it once and shares it, and each LMP3Encoder owns one LAME handle, set up completely in the
 * constructor. Titles, Encode, Flush and FirstFrame have LAME write into m_bytes, and Take turns
 * its answer into a span of that buffer or into a lasting failure. After a failure they return
 * nothing and don't call LAME any more. Samples have to come at the rate that SampleRateFor gives.
 */
#include "audioformats/mp3_encoder.h"

#include "foundation/system/components.h"
#include "foundation/texts/encodings.h"
#include "platform/base/loaded_library.h"

#include <algorithm>
#include <memory>
#include <mutex>

namespace {

using Lame = void*;

// LAME's functions under their own names.
class LMP3EncoderLibrary {
    // Has to stay the first member: the pointers below are initialized in the order of
    // declaration, and each is looked up through it.
    platform::LoadedLibrary m_file;

public:
    Lame (*lame_init)() = m_file("lame_init");
    int (*lame_close)(Lame) = m_file("lame_close");
    int (*lame_set_num_channels)(Lame, int) = m_file("lame_set_num_channels");
    int (*lame_set_mode)(Lame, int) = m_file("lame_set_mode");
    int (*lame_set_force_ms)(Lame, int) = m_file("lame_set_force_ms");
    int (*lame_set_error_protection)(Lame, int) = m_file("lame_set_error_protection");
    int (*lame_set_brate)(Lame, int) = m_file("lame_set_brate");
    int (*lame_set_quality)(Lame, int) = m_file("lame_set_quality");
    int (*lame_set_VBR)(Lame, int) = m_file("lame_set_VBR");
    int (*lame_set_VBR_min_bitrate_kbps)(Lame, int) = m_file("lame_set_VBR_min_bitrate_kbps");
    int (*lame_set_VBR_max_bitrate_kbps)(Lame, int) = m_file("lame_set_VBR_max_bitrate_kbps");
    int (*lame_set_VBR_q)(Lame, int) = m_file("lame_set_VBR_q");
    int (*lame_set_in_samplerate)(Lame, int) = m_file("lame_set_in_samplerate");
    int (*lame_set_out_samplerate)(Lame, int) = m_file("lame_set_out_samplerate");
    int (*lame_set_write_id3tag_automatic)(Lame, int) = m_file("lame_set_write_id3tag_automatic");
    int (*lame_set_bWriteVbrTag)(Lame, int) = m_file("lame_set_bWriteVbrTag");
    int (*lame_init_params)(Lame) = m_file("lame_init_params");
    int (*lame_encode_buffer_interleaved_ieee_float)(Lame, const float*, int, uint8_t*, int) = m_file(
        "lame_encode_buffer_interleaved_ieee_float");
    int (*lame_encode_flush)(Lame, uint8_t*, int) = m_file("lame_encode_flush");
    size_t (*lame_get_lametag_frame)(Lame, uint8_t*, size_t) = m_file("lame_get_lametag_frame");
    size_t (*lame_get_id3v2_tag)(Lame, uint8_t*, size_t) = m_file("lame_get_id3v2_tag");
    void (*id3tag_init)(Lame) = m_file("id3tag_init");
    void (*id3tag_v2_only)(Lame) = m_file("id3tag_v2_only");
    int (*id3tag_set_textinfo_utf16)(Lame, const char*, const char16_t*) = m_file("id3tag_set_textinfo_utf16");

    explicit LMP3EncoderLibrary(const std::string& path) : m_file(path.c_str()) {}

    // To be asked before any of the pointers is called.
    bool IsComplete() const { return m_file.isComplete; }
};

// Null where LAME is not installed; later calls look again. Once opened it stays.
const LMP3EncoderLibrary* GetLibrary()
{
    static std::mutex lock;
    static const LMP3EncoderLibrary* opened;
    // Encoders may be made on several threads, and two of them must not open the library at once.
    std::lock_guard guard(lock);
    std::string path;
    if (!opened && LGetComponentPath("lame", path)) {
        auto library = std::make_unique<LMP3EncoderLibrary>(path);
        // Released on purpose and never deleted, so the pointer stays valid to the end of the
        // program. An incomplete library is closed again at the end of this block, and the result
        // stays null.
        if (library->IsComplete())
            opened = library.release();
    }
    return opened;
}

// LAME asks for 1.25 bytes a frame and 7200 more: 17440 for a block of 8192.
constexpr size_t kBufferSize = 32768; // more than the largest block can become

// LAME's own names for the modes.
constexpr int kLameStereo = 0, kLameMono = 3;

bool IsMono(const MP3EncoderSettings& settings, uint8_t channels)
{
    // Two channels can also be mixed down to one by the setting. The encoder is then still given
    // pairs.
    return channels == 1 || settings.channel_mode == MP3EncoderSettings::kMono;
}

void SetMode(const LMP3EncoderLibrary& library, Lame lame, const MP3EncoderSettings& settings, uint8_t channels)
{
    // Forcing makes sense with two channels only; then the mode itself isn't set. A channel_mode
    // below kAuto is passed on as it is, so those values have to be LAME's own numbers.
    const bool is_forced = channels > 1 && settings.channel_mode == MP3EncoderSettings::kForceJoint;
    library.lame_set_force_ms(lame, is_forced);
    if (IsMono(settings, channels))
        library.lame_set_mode(lame, kLameMono);
    else if (!is_forced)
        library.lame_set_mode(
            lame, settings.channel_mode < MP3EncoderSettings::kAuto ? settings.channel_mode : kLameStereo);
}

void SetBitRate(const LMP3EncoderLibrary& library, Lame lame, const MP3EncoderSettings& settings, bool is_mono)
{
    constexpr int kVariable = 4, kConstant = 0;
    constexpr int kHighQuality = 2, kQuick = 5;
    if (!settings.constant_bit_rate) {
        library.lame_set_VBR(lame, kVariable);
        library.lame_set_VBR_min_bitrate_kbps(lame, settings.vbr_min_bit_rate);
        library.lame_set_VBR_max_bitrate_kbps(lame, settings.vbr_max_bit_rate);
        library.lame_set_VBR_q(lame, settings.vbr_quality);
        // The quality below belongs to constant rates; here vbr_quality takes its part.
        return;
    }
    library.lame_set_VBR(lame, kConstant);
    library.lame_set_brate(lame, settings.cbr_bit_rate * (is_mono ? 2 : 1)); // one channel gets the bits of both
    library.lame_set_quality(lame, settings.high_quality ? kHighQuality : kQuick);
}

// A car's display has nothing else to show.
void SetTitles(const LMP3EncoderLibrary& library, Lame lame, const LAudioTags& titles)
{
    constexpr std::pair<const char*, const char*> kTitles[] = {
        {"TIT2", "TITLE"}, {"TPE1", "ARTIST"}, {"TALB", "ALBUM"}, {"TCON", "GENRE"}, {"TRCK", "TRACKNUMBER"}};
    // Tells LAME the byte order of the text that follows.
    constexpr char16_t kByteOrderMark = 0xFEFF;
    // Clears the tag, so it has to come before the titles. With version 2 alone, nothing is added
    // behind the stream for them.
    library.id3tag_init(lame);
    library.id3tag_v2_only(lame);
    for (const auto& [frame, key] : kTitles) {
        // Missing titles get no frame at all. The joined text lives until the call has returned.
        if (const std::string text = titles.Get(key); !text.empty())
            library.id3tag_set_textinfo_utf16(lame, frame, (kByteOrderMark + LUTF8ToUTF16(text)).c_str());
    }
}

} // namespace

int32_t LMP3Encoder::SampleRateFor(const MP3EncoderSettings& settings, int32_t sample_rate)
{
    // With a constant rate both limits are the same number.
    const int highest = settings.constant_bit_rate ? settings.cbr_bit_rate : settings.vbr_max_bit_rate;
    const int lowest = settings.constant_bit_rate ? settings.cbr_bit_rate : settings.vbr_min_bit_rate;
    if (sample_rate < 32000 && highest > 160) // low rates don't have such bit rates
        return 44100;

    // The limit also makes sure that the search below finds an entry, as the table ends at 48000.
    int32_t rate = std::min(sample_rate, 48000);
    // The rates of 32000 and above have no bit rate below 32, so a minimum of 24 turns 44100 into
    // 22050.
    if (lowest < 32)
        rate = std::min(rate, 22050);
    // Up to each of these it becomes the second.
    constexpr std::pair<int32_t, int32_t> kRates[] = {{8000, 8000}, {11025, 11025}, {15999, 11025}, {16000, 16000},
        {22050, 22050}, {23999, 22050}, {24000, 24000}, {32000, 32000}, {47999, 44100}, {48000, 48000}};
    // The first entry that is large enough decides: 12000 becomes 11025, 30000 becomes 32000, and
    // 44100 stays as it is.
    rate = std::ranges::find_if(kRates, [rate](const auto& entry) { return rate <= entry.first; })->second;
    // At a constant 128, a rate of 16000 is raised to 22050.
    return settings.constant_bit_rate && settings.cbr_bit_rate > 127 ? std::max(rate, 22050) : rate;
}

LMP3Encoder::LMP3Encoder(
    const MP3EncoderSettings& settings, int32_t sample_rate, uint8_t channels, const LAudioTags* titles)
    : m_channels(std::clamp<uint8_t>(channels, 1, 2)), m_bytes(kBufferSize)
{
    const LMP3EncoderLibrary* library = GetLibrary();
    m_lame = library ? library->lame_init() : nullptr;
    // m_has_failed is still true here, so an encoder without LAME answers like one that failed.
    if (!m_lame)
        return;
    const int32_t rate = SampleRateFor(settings, sample_rate);
    library->lame_set_num_channels(m_lame, m_channels);
    SetMode(*library, m_lame, settings, m_channels);
    SetBitRate(*library, m_lame, settings, IsMono(settings, m_channels));
    library->lame_set_error_protection(m_lame, settings.error_protection);
    // Both rates are the same, so LAME doesn't resample; the caller has done that.
    library->lame_set_in_samplerate(m_lame, rate);
    library->lame_set_out_samplerate(m_lame, rate);
    // Otherwise LAME would put the tag into the encoded bytes as well, and a file would have it
    // twice after Titles.
    library->lame_set_write_id3tag_automatic(m_lame, false);
    // With it LAME begins the stream with a frame that holds the place for FirstFrame. A stream
    // inside something else must not have one.
    library->lame_set_bWriteVbrTag(m_lame, titles != nullptr);
    if (titles)
        SetTitles(*library, m_lame, *titles);
    // Comes after all settings, which it checks and puts into effect. Success here is what clears
    // m_has_failed.
    m_has_failed = library->lame_init_params(m_lame) < 0;
}

LMP3Encoder::~LMP3Encoder()
{
    // A handle exists only if the library was opened, and that is never undone, so GetLibrary
    // can't be null. A handle whose setup failed is closed too.
    if (m_lame)
        GetLibrary()->lame_close(m_lame);
}

// LAME answers with the size of what it has written, or an error below 0.
std::span<const uint8_t> LMP3Encoder::Take(int64_t size)
{
    // A size above the buffer's means that LAME needed more room and the bytes aren't there. 0 is
    // no failure, just nothing to give yet.
    if (size < 0 || size > int64_t(m_bytes.size()))
        m_has_failed = true;
    return std::span<const uint8_t>(m_bytes).first(m_has_failed ? 0 : size_t(size));
}

std::span<const uint8_t> LMP3Encoder::Titles()
{
    if (m_has_failed)
        return {};
    // The first call, without a buffer, only asks for the size. Large titles make the buffer grow,
    // and it never gets smaller than kBufferSize.
    m_bytes.resize(std::max(kBufferSize, GetLibrary()->lame_get_id3v2_tag(m_lame, nullptr, 0)));
    return Take(int64_t(GetLibrary()->lame_get_id3v2_tag(m_lame, m_bytes.data(), m_bytes.size())));
}

std::span<const uint8_t> LMP3Encoder::Encode(const float* interleaved, int64_t frames)
{
    if (m_has_failed)
        return {};
    // Each sample is doubled, so a, b becomes a, a, b, b.
    if (m_channels == 1) { // LAME wants pairs all the same
        m_pairs.resize(size_t(frames) * 2);
        for (int64_t i = 0; i < frames; i++)
            m_pairs[2 * i] = m_pairs[2 * i + 1] = interleaved[i];
        interleaved = m_pairs.data();
    }
    // The result may be empty, as LAME collects samples until a frame is full. More than
    // kLargestBlock frames at once might not fit the buffer.
    return Take(GetLibrary()->lame_encode_buffer_interleaved_ieee_float(
        m_lame, interleaved, int(frames), m_bytes.data(), int(m_bytes.size())));
}

std::span<const uint8_t> LMP3Encoder::Flush()
{
    if (m_has_failed)
        return {};
    // Gives the frames LAME still holds, filled up with silence, so it belongs after the last
    // Encode.
    return Take(GetLibrary()->lame_encode_flush(m_lame, m_bytes.data(), int(m_bytes.size())));
}

std::span<const uint8_t> LMP3Encoder::FirstFrame()
{
    if (m_has_failed)
        return {};
    // LAME knows the length only after Flush, so an earlier call would describe an unfinished
    // stream.
    return Take(int64_t(GetLibrary()->lame_get_lametag_frame(m_lame, m_bytes.data(), m_bytes.size())));
}
