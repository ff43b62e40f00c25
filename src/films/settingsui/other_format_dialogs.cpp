/*
 * Supplies the settings dialogs for the formats that have rows or rules of their own, and picks
 * one by format. Formats that need only rows share PlainFormatDialog, which takes its rows and
 * defaults from a table entry, while 3GP and AVI have classes because their controls depend on
 * each other or open a further window. Rows point straight into the dialog's copy of the settings
 * or into its members. Each OnOK therefore runs the base class first and only then derives what no
 * row holds, such as a width from a height. AVI sound is chosen as an index into a fixed list of
 * formats, which is translated from and to the three stored numbers.
 */
#include "films/settingsui/other_format_dialogs.h"

#include "media/encoder_components.h"
#include "video/settings/encoder_profiles.h"
#include "windows/content_view.h"

#include <algorithm>
#include <iterator>

using Kind = SettingsRow::Kind;

namespace {

constexpr const char* kMaximumTip = "A higher maximum bitrate will increase the picture quality and file size.";
constexpr const char* kAverageTip =
    "Higher values increase the quality and file size, but cannot exceed the max bitrate.";
constexpr const char* kSoundTip = "This is the bitrate of the soundtrack. Lower values will decrease audio quality.";

// Shared by the DivX and Xvid rows and the AAC row of 3GP.
const std::vector<int32_t> kSmallSoundBitrates = {
    4, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 192, 224, 256};

// The two rows that most formats have.
std::vector<SettingsRow> BitrateRows(
    int32_t& average, int32_t& maximum, const std::vector<int32_t>& bitrates, LNumberRange range)
{
    // The rows keep the addresses of both numbers, so these must outlive the rows; callers pass
    // fields of the dialog's settings. Through `maximum` the first row is bound to the second: the
    // average may not exceed it.
    return {{.kind = Kind::Number,
                .text = "Average bitrate (kbits per second):",
                .field = average,
                .items = LNumberItems(bitrates),
                .least = range.least,
                .largest = range.largest,
                .tip = kAverageTip,
                .maximum = &maximum},
        {.kind = Kind::Number,
            .text = "Maximum bitrate (kbits per second):",
            .field = maximum,
            .items = LNumberItems(bitrates),
            .least = range.least,
            .largest = range.largest,
            .tip = kMaximumTip}};
}

SettingsRow Group(const char* text)
{
    return {.kind = Kind::Group, .text = text};
}

std::vector<SettingsRow> Join(std::vector<SettingsRow> first, const std::vector<SettingsRow>& second)
{
    // The first list comes by value and is extended in place, so calls can be nested to string
    // several parts together in the order they appear in the dialog.
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

std::vector<SettingsRow> WmvRows(VideoOutputSettings& settings)
{
    VideoOutputSettings::Wmv& wmv = settings.wmv;
    return Join(Join({Group("Video")}, BitrateRows(wmv.average_bitrate, wmv.max_bitrate,
                                           {16384, 8192, 4096, 2048, 1024, 768, 512}, kFileBitrates)),
        {Group("Audio"), {.kind = Kind::List,
                             .text = "Bitrate (kbits per second):",
                             .field = wmv.audio_bitrate,
                             .items = LNumberItems({320, 256, 192, 128, 96, 80, 64, 48, 32}),
                             .tip = kSoundTip}});
}

std::vector<SettingsRow> MpegRows(VideoOutputSettings& settings)
{
    VideoOutputSettings::Mpg& mpg = settings.mpg;
    // A stored codec that is neither of the two items falls back to MPEG2 through `value`. The
    // sample rate and sound bitrate below do the same with 44100 and 128.
    const SettingsRow compressor = {.kind = Kind::List,
        .text = "Compressor:",
        .field = mpg.video_codec,
        .value = kCodecMpeg2,
        .items = {{"MPEG2 (DVD Standard)", kCodecMpeg2}, {"MPEG1 (VCD standard, low bit rate)", kCodecMpeg1}},
        .tip = "The video codec to encode the video with."};
    return Join(Join({Group("Video"), compressor},
                    BitrateRows(mpg.average_bitrate, mpg.max_bitrate, {9000, 4000, 2520, 1150}, kMpegBitrates)),
        {Group("Audio"),
            {.kind = Kind::List,
                .text = "Sample Rate:",
                .field = mpg.sample_rate,
                .value = 44100,
                .items = LNumberItems({48000, 44100, 32000}),
                .tip = "This is the sampling rate for the audio. A CD uses a rate of 44100 while a DVD uses 48000. "
                       "Lower rates decrease file size and quality of the audio."},
            {.kind = Kind::List,
                .text = "Bitrate (kbits per second):",
                .field = mpg.audio_bitrate,
                .value = 128,
                .items = LNumberItems({32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384}),
                .tip = kSoundTip}});
}

std::vector<SettingsRow> DpgRows(VideoOutputSettings& settings)
{
    VideoOutputSettings::Dpg& dpg = settings.dpg;
    return Join({Group("Video")},
        BitrateRows(dpg.average_bitrate, dpg.max_bitrate, {1024, 768, 512, 256, 128, 64, 32}, kFileBitrates));
}

std::vector<SettingsRow> DvRows(VideoOutputSettings& settings)
{
    // Both radio buttons change the same field, and only `value` tells them apart: false selects
    // NTSC, true selects PAL.
    return {Group("Video"), {.kind = Kind::Radio, .text = "NTSC (US/Canada)", .field = settings.dv.pal, .value = false},
        {.kind = Kind::Radio, .text = "PAL", .field = settings.dv.pal, .value = true},
        {.kind = Kind::Check, .text = "Widescreen", .field = settings.dv.widescreen}};
}

std::vector<SettingsRow> ProfileRows(
    VideoOutputSettings::Profile& chosen, const char* text, const EncoderProfile* (*profile_at)(int32_t row))
{
    std::vector<SettingsRow::Item> profiles;
    // Walks the profile table until profile_at answers null, so the table needs no separate count.
    // The value of an item is its row, which means that chosen.profile is a position in that table
    // and changes its meaning if the table is reordered.
    for (int32_t row = 0; const EncoderProfile* const profile = profile_at(row); row++)
        profiles.push_back(
            {LFormat("%s (up to %d x %d)", profile->display_name, profile->max_size.width, profile->max_size.height),
                row});
    return {{.kind = Kind::List, .text = text, .field = chosen.profile, .items = std::move(profiles)},
        {.kind = Kind::List,
            .text = "Sound Bitrate:",
            .field = chosen.audio_bitrate,
            .items = LNumberItems(kSmallSoundBitrates)}};
}

// A resolution is known by its height.
std::vector<SettingsRow> AmvRows(VideoOutputSettings& settings)
{
    // The height is enough because no two of these sizes share one. PlainFormatDialog::OnOK sets
    // the matching width, so a new size here needs a change there too.
    return {{.kind = Kind::List,
                .text = "Resolution:",
                .field = settings.amv.height,
                .items = {{"128x96", 96}, {"128x128", 128}, {"208x176", 176}}},
        {.kind = Kind::List,
            .text = "Frame Rate:",
            .field = settings.amv.frame_rate,
            .items = LNumberItems({10, 12, 16})}};
}

// The formats whose rows say everything.
struct PlainFormat {
    VideoFormat format;
    std::vector<SettingsRow> (*rows)(VideoOutputSettings& settings);
    // Copies the part of one format only, so that the settings of the other formats survive the
    // defaults button.
    void (*take_defaults)(VideoOutputSettings& settings, const VideoOutputSettings& defaults);
};

// MakeOtherFormatDialog searches this table, and each dialog keeps a reference to its entry, which
// stays valid because the table lives as long as the program. The lambdas capture nothing, as they
// must to become plain function pointers.
constexpr PlainFormat kPlainFormats[] = {
    {VideoFormat::Wmv, WmvRows, [](auto& to, auto& from) { to.wmv = from.wmv; }},
    {VideoFormat::Mpg, MpegRows, [](auto& to, auto& from) { to.mpg = from.mpg; }},
    {VideoFormat::Dpg, DpgRows, [](auto& to, auto& from) { to.dpg = from.dpg; }},
    {VideoFormat::Dv, DvRows, [](auto& to, auto& from) { to.dv = from.dv; }},
    {VideoFormat::DivX, [](auto& settings) { return ProfileRows(settings.divx, "Target Profile:", GetDivxProfile); },
        [](auto& to, auto& from) { to.divx = from.divx; }},
    {VideoFormat::Xvid, [](auto& settings) { return ProfileRows(settings.xvid, "Video Compressor:", GetXvidProfile); },
        [](auto& to, auto& from) { to.xvid = from.xvid; }},
    {VideoFormat::Amv, AmvRows, [](auto& to, auto& from) { to.amv = from.amv; }},
};

class PlainFormatDialog : public EncoderSettingsDialog {
public:
    PlainFormatDialog(const VideoOutputSettings& present, const PlainFormat& format)
        : EncoderSettingsDialog(present), m_format(format)
    {
    }

private:
    std::vector<SettingsRow> Rows() override { return m_format.rows(settings); }
    void TakeDefaults(const VideoOutputSettings& defaults) override { m_format.take_defaults(settings, defaults); }

    bool OnOK() override
    {
        if (!EncoderSettingsDialog::OnOK())
            return false;
        // Completes the AMV size from the chosen height: 176 gives 208x176, while 96 and 128 both
        // give a width of 128. This runs for each plain format, but touches only the AMV part.
        settings.amv.width = settings.amv.height == 176 ? 208 : 128;
        return true;
    }

    const PlainFormat& m_format;
};

class ThreeGpSettingsDialog : public EncoderSettingsDialog {
public:
    explicit ThreeGpSettingsDialog(const VideoOutputSettings& present) : EncoderSettingsDialog(present)
    {
        // A stored choice of AMR cannot be kept without an encoder for it. This has to come before
        // the next step, which sorts the bitrate by codec: otherwise a number in bits a second
        // would stay with a codec that Rows does not offer.
        if (!HasEncoder(kCodecAmr) && m_film.audio_codec == kCodecAmr)
            TakeAac();
        (m_film.audio_codec == kCodecAmr ? m_amr_bitrate : m_aac_bitrate) = m_film.audio_bitrate;
    }

private:
    // The two codecs count in different units, so one number cannot serve both lists. That is why
    // each has its own field and row until OnOK.
    static constexpr int32_t kAmrBitrate = 7400, kAacBitrate = 16; // bits and kilobits a second
    // Each height occurs once, which lets the list store the height alone and OnOK look up the
    // width.
    static constexpr LImageSize kSizes[] = {{128, 96}, {176, 144}, {352, 288}, {704, 576}, {1408, 1152}};

    void TakeAac()
    {
        // Codec and bitrate change together, because an AMR bitrate such as 7400 would mean
        // something quite different for AAC.
        m_film.audio_codec = kCodecAac;
        m_film.audio_bitrate = kAacBitrate;
    }

    void TakeDefaults(const VideoOutputSettings& defaults) override
    {
        // m_film is a reference, so this assignment overwrites the 3GP part of the dialog's
        // settings rather than pointing elsewhere.
        m_film = defaults.three_gp;
        if (!HasEncoder(kCodecAmr))
            TakeAac();
        // Both fields are reset, not only that of the default codec, so that switching the codec
        // afterwards also shows a usual value.
        m_amr_bitrate = kAmrBitrate;
        m_aac_bitrate = kAacBitrate;
    }

    std::vector<SettingsRow> Rows() override
    {
        std::vector<SettingsRow::Item> sounds = {{"AAC", kCodecAac}, {"AMR", kCodecAmr}};
        // Offers only what can be encoded here. The constructor and TakeDefaults follow the same
        // test for AMR, so that the field does not name an item that was removed.
        std::erase_if(sounds, [](const SettingsRow::Item& item) { return !HasEncoder(item.value); });
        std::vector<SettingsRow::Item> sizes;
        for (const LImageSize& size : kSizes)
            sizes.push_back({LFormat("%d x %d", size.width, size.height), size.height});
        // Holds the rows for both video codecs and both sound codecs at once; OnUpdate shows those
        // that fit the choice. The two sound bitrate rows have the same text, and since just one
        // of them is visible they look like a single row whose items change. The AMR items show
        // kilobits but store bits: "7.95" is 7950.
        return Join(Join({Group("Video"),
                             {.kind = Kind::List,
                                 .text = "Compressor:",
                                 .field = m_film.video_codec,
                                 .items = {{"MPEG4", kCodecMpeg4}, {"H263", kCodecH263}},
                                 .tip = "The video codec to encode the video with."},
                             LQualityRow("Video Quality/Bitrate (kbps):", m_film.mpeg4,
                                 {40000, 25000, 10000, 5000, 2000, 1000, 500}, kFilmBitrates.largest),
                             LLosslessRow(m_film.mpeg4),
                             {.kind = Kind::Check, .text = "Custom bit rate", .field = m_film.custom_bitrate}},
                        BitrateRows(m_film.average_bitrate, m_film.max_bitrate, {2048, 1024, 768, 512, 256, 128, 64},
                            kSmallFilmBitrates)),
            {{.kind = Kind::List,
                 .text = "Resolution:",
                 .field = m_film.height,
                 .items = std::move(sizes),
                 .tip = "This is the resolution of the output video. Only certain pre-defined values are permitted."},
                Group("Audio"),
                {.kind = Kind::List,
                    .text = "Compressor:",
                    .field = m_film.audio_codec,
                    .items = std::move(sounds),
                    .tip = "The audio codec to encode the soundtrack with."},
                {.kind = Kind::List,
                    .text = "Average bitrate (kbits per second):",
                    .field = m_aac_bitrate,
                    .value = kAacBitrate,
                    .items = LNumberItems(kSmallSoundBitrates),
                    .tip = kSoundTip},
                {.kind = Kind::List,
                    .text = "Average bitrate (kbits per second):",
                    .field = m_amr_bitrate,
                    .value = kAmrBitrate,
                    .items = {{"12.2", 12200}, {"10.2", 10200}, {"7.95", 7950}, {"7.40", 7400}, {"6.70", 6700},
                        {"5.90", 5900}, {"5.15", 5150}, {"4.75", 4750}},
                    .tip = kSoundTip}});
    }

    void OnUpdate() override
    {
        // Asks the controls for their present choice, so the rows follow a change at once, before
        // OnOK has settled the fields.
        const bool is_h263 = Chosen(m_film.video_codec) == kCodecH263;
        const bool is_custom = Chosen(m_film.custom_bitrate);
        // A quality row is known by its bitrate field, so this shows or hides the whole quality
        // row of MPEG4.
        ShowRow(m_film.mpeg4.bitrate, !is_h263);
        ShowRow(m_film.mpeg4.lossless_type, !is_h263);
        // The fields are of different types, a switch and numbers, so each is wrapped in a
        // SettingsField to form one list. With MPEG4 chosen all four rows disappear, the
        // resolution among them.
        for (const SettingsField& field : {SettingsField(m_film.custom_bitrate), SettingsField(m_film.average_bitrate),
                 SettingsField(m_film.max_bitrate), SettingsField(m_film.height)})
            ShowRow(field, is_h263);
        // These two count only with a custom bit rate. They are greyed out rather than hidden, and
        // the visibility set above is a separate matter.
        EnableRow(m_film.average_bitrate, is_custom);
        EnableRow(m_film.max_bitrate, is_custom);
        const bool is_amr = Chosen(m_film.audio_codec) == kCodecAmr;
        ShowRow(m_aac_bitrate, !is_amr);
        ShowRow(m_amr_bitrate, is_amr);
    }

    bool OnOK() override
    {
        if (!EncoderSettingsDialog::OnOK())
            return false;
        // Finds the width that belongs to the height: 288 gives 352. The resolution list is built
        // from the same kSizes, so its items all have a match.
        m_film.width = std::ranges::find(kSizes, m_film.height, &LImageSize::height)->width;
        // Brings the two fields back into the one that is stored, in the unit of the chosen codec:
        // 7400 for AMR, 16 for AAC. It needs the codec as the base class left it, and so comes
        // after its OnOK.
        m_film.audio_bitrate = m_film.audio_codec == kCodecAmr ? m_amr_bitrate : m_aac_bitrate;
        return true;
    }

    VideoOutputSettings::ThreeGp& m_film = settings.three_gp;
    int32_t m_amr_bitrate = kAmrBitrate;
    int32_t m_aac_bitrate = kAacBitrate;
};

// The settings of one codec, in a window of their own.
class CodecSettingsDialog : public EncoderSettingsDialog {
public:
    // AviSettingsDialog opens this on its own unsaved settings, which are copied here. Edits reach
    // it only when it takes them back after OK.
    CodecSettingsDialog(const VideoOutputSettings& present, bool is_h264)
        : EncoderSettingsDialog(present), m_is_h264(is_h264)
    {
    }

private:
    const char* Title() const override { return m_is_h264 ? "H.264 Encoding Settings" : "MPEG4 Encoding Settings"; }
    bool HasDefaultsButton() const override { return false; }
    void TakeDefaults(const VideoOutputSettings&) override {}

    std::vector<SettingsRow> Rows() override
    {
        // Picks which of the two sets of quality settings the rows change; the other one stays as
        // it was passed in.
        QualitySettings& quality = m_is_h264 ? settings.avi.h264 : settings.avi.mpeg4;
        std::vector<SettingsRow> rows = {LQualityRow("Video Quality/Bitrate (kbps):", quality,
                                             {40000, 25000, 10000, 5000, 2000, 1000, 500}, kFilmBitrates.largest),
            LLosslessRow(quality)};
        // Only H.264 gets the key frame row.
        if (m_is_h264)
            rows.push_back(LKeyFrameRow(quality));
        return rows;
    }

    const bool m_is_h264;
};

// What the sound of an AVI file can be.
struct SoundFormat {
    int32_t sample_rate;
    int32_t channels;
    int32_t bitrate;

    // FindSound searches with this, so a stored format matches only if rate, channels and bitrate
    // are all equal.
    bool operator==(const SoundFormat&) const = default;
};

std::vector<SoundFormat> AllSoundFormats()
{
    struct Rate {
        int32_t sample_rate;
        std::vector<int32_t> stereo;
        std::vector<int32_t> mono;
    };
    // Lists the bitrates on offer for each sample rate, separately for stereo and mono. The order
    // matters, since it decides the index of each format: adding or removing an entry moves those
    // after it, and kUsualSound has to be adjusted if the change comes before it.
    static const Rate kRates[] = {
        {48000, {320, 256, 224, 192, 160, 128}, {320, 256, 224, 192, 160, 128, 112, 96, 80, 64}},
        {44100, {320, 256, 224, 192, 160, 128, 112}, {320, 256, 224, 192, 160, 128, 112, 96, 80, 64}},
        {32000, {256, 224, 192, 160, 128, 112, 96, 80}, {256, 224, 192, 160, 128, 112, 96, 80, 64, 56, 48}},
        {24000, {160, 128, 112, 96, 80, 64, 56}, {160, 128, 112, 96, 80, 64, 56, 48, 40}},
        {22050, {160, 128, 112, 96, 80, 64, 56, 48}, {160, 128, 112, 96, 80, 64, 56, 48, 40, 32}},
        {16000, {128, 112, 96, 80, 64, 56, 48, 40, 32}, {128, 112, 96, 80, 64, 56, 48, 40, 32, 24, 16}},
        {12000, {96, 80, 64, 56, 48, 40, 32}, {96, 80, 64, 56, 48, 40, 32, 24, 16}},
        {11025, {80, 64, 56, 48, 40, 32}, {80, 64, 56, 48, 40, 32, 24, 16}},
        {8000, {64, 56, 48, 40, 32, 24, 16, 8}, {64, 56, 48, 40, 32, 24, 16, 8}},
    };
    std::vector<SoundFormat> formats;
    // All stereo formats come first, then all mono ones, each from the highest sample rate down.
    // The nine stereo lists hold 66 bitrates, so index 66 is the first mono format, 48000 Hz at
    // 320 kbps.
    for (int32_t channels : {2, 1})
        for (const Rate& rate : kRates)
            for (int32_t bitrate : channels == 2 ? rate.stereo : rate.mono)
                formats.push_back({rate.sample_rate, channels, bitrate});
    return formats;
}

class AviSettingsDialog : public EncoderSettingsDialog {
public:
    explicit AviSettingsDialog(const VideoOutputSettings& present) : EncoderSettingsDialog(present) { FindSound(); }

private:
    // The values that settings.avi.codec holds, not ids of the kCodec kind.
    enum : int32_t { kMpeg4 = 0, kH264 = 2 };
    // An index into AllSoundFormats: the six stereo entries of 48000 Hz take 0 to 5, then 320, 256
    // and 224 at 44100 Hz take 6 to 8, which leaves 9 for 192.
    static constexpr int32_t kUsualSound = 9; // 44,100 Hz, 192 kbps, stereo

    void TakeDefaults(const VideoOutputSettings& defaults) override
    {
        settings.avi = defaults.avi;
        // Without this m_sound would still point at the former format, and OnOK would write that
        // over the defaults.
        FindSound();
    }

    void FindSound()
    {
        const SoundFormat stored = {settings.avi.sample_rate, settings.avi.channels, settings.avi.audio_bitrate};
        const auto found = std::ranges::find(m_sounds, stored);
        // A combination that is not in the list, such as 48000 Hz stereo at 64 kbps, becomes the
        // usual format. As a result m_sound is a valid index from the start.
        m_sound = found != m_sounds.end() ? int32_t(found - m_sounds.begin()) : kUsualSound;
    }

    std::vector<SettingsRow> Rows() override
    {
        std::vector<SettingsRow::Item> sounds;
        for (const SoundFormat& sound : m_sounds)
            sounds.push_back({LFormat("%d Hz, %d kbps, %s", sound.sample_rate, sound.bitrate,
                                  sound.channels == 1 ? "Mono" : "Stereo"),
                int32_t(sounds.size())});
        return {{.kind = Kind::List,
                    .text = "Video Compressor:",
                    .field = settings.avi.codec,
                    .items = {{"H264 (Native)", kH264}, {"MPEG4 (Native)", kMpeg4}},
                    .tip = "This is the allowed video codec for the file."},
            {.kind = Kind::Button,
                .text = "Compression Settings...",
                .field = m_compression,
                .tip = "This allows you to change codec specific settings for the selected video codec."},
            {.kind = Kind::List,
                .text = "Sound Compressor:",
                .field = m_compression,
                .items = {{"MP3 (Native)", 0}},
                .tip = "This is the audio codec that will be used for the video."},
            {.kind = Kind::List,
                .text = "Sound Format:",
                .field = m_sound,
                .items = std::move(sounds),
                .tip = "Change audio codec specific settings for the selected audio codec"}};
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        // Only the button is handled here; other commands go on to the base class.
        if (command != ControlOf(m_compression))
            return EncoderSettingsDialog::OnCommand(command, extra);
        // The codec now selected in the list decides which settings open, even if it was changed a
        // moment ago and OK has not been pressed.
        CodecSettingsDialog codec(settings, Chosen(settings.avi.codec) == kH264);
        if (codec.Show(ContentView())) {
            // Both sets are taken over, though only one could be edited; the other returns
            // unchanged. They go into this dialog's copy, so cancelling this dialog still drops
            // them.
            settings.avi.h264 = codec.settings.avi.h264;
            settings.avi.mpeg4 = codec.settings.avi.mpeg4;
        }
    }

    bool OnOK() override
    {
        if (!EncoderSettingsDialog::OnOK())
            return false;
        settings.avi.type = 0;
        // Turns the index back into the three numbers that are stored, the reverse of FindSound.
        // Index 9 gives 44100, 2 and 192. The base class has to run first, because m_sound is the
        // field of a row.
        settings.avi.sample_rate = m_sounds[m_sound].sample_rate;
        settings.avi.channels = m_sounds[m_sound].channels;
        settings.avi.audio_bitrate = m_sounds[m_sound].bitrate;
        return true;
    }

    const std::vector<SoundFormat> m_sounds = AllSoundFormats();
    int32_t m_sound = kUsualSound;
    // Gives the button and the sound compressor list a field to be known by. Its value is not
    // copied into the settings.
    int32_t m_compression = 0;
};

} // namespace

std::unique_ptr<EncoderSettingsDialog> MakeOtherFormatDialog(const VideoOutputSettings& settings)
{
    if (settings.format == VideoFormat::Avi)
        return std::make_unique<AviSettingsDialog>(settings);
    if (settings.format == VideoFormat::ThreeGp)
        return std::make_unique<ThreeGpSettingsDialog>(settings);
    // The remaining formats are looked up in the table. A format without an entry gives null, so
    // the caller has to check the result before using it.
    const auto format = std::ranges::find(kPlainFormats, settings.format, &PlainFormat::format);
    return format != std::end(kPlainFormats) ? std::make_unique<PlainFormatDialog>(settings, *format) : nullptr;
}
