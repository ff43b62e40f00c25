/*
 * Builds the settings dialog for formats whose films differ in their codecs and bitrates. The
 * constructor brings the dialog's copy of the settings into range, Rows describes the controls
 * over its fields, and OnUpdate and OnCommand keep dependent controls in step with the chosen
 * codecs. OnOK lets the base class handle the rows first, then checks the sound bitrate against
 * its codec and settles the fields that follow from others. The channel count lives in m_channels
 * meanwhile, since one list covers both keep_channels and channels.
 */
#include "films/settingsui/film_file_dialog.h"

#include "media/encoder_components.h"

#include <algorithm>

using Kind = SettingsRow::Kind;

namespace {

constexpr int32_t kSameAsInput = 0;

// The order here does not reach the dialog, as CodecItems sorts by the format's own list. A codec
// without an entry is not offered.
constexpr struct {
    int32_t codec;
    const char* name;
} kCodecNames[] = {
    {kCodecRealVideo2, "RV20"},
    {kCodecMpeg4, "MPEG4"},
    {kCodecFlashVideo, "FLV1"},
    {kCodecH264, "H264"},
    {kCodecTheora, "Theora"},
    {kCodecVp8, "VP8"},
    {kCodecVp9, "VP9"},
    {kCodecH265, "H265"},
    {kCodecMp3, "MP3"},
    {kCodecAac, "AAC"},
    {kCodecAc3, "AC3"},
    {kCodecVorbis, "VORBIS"},
};

// What Vorbis and AAC can be asked for, in kilobits a second.
int32_t LargestSoundBitrate(int32_t codec)
{
    return codec == kCodecVorbis ? 64 : codec == kCodecAac ? 256 : 320;
}

bool IsMpeg4OrH264(int32_t codec)
{
    return codec == kCodecMpeg4 || codec == kCodecH264;
}

bool HasStereoAtMost(int32_t audio_codec)
{
    return audio_codec == kCodecMp3 || audio_codec == kCodecVorbis;
}

std::vector<SettingsRow::Item> ChannelItems(int32_t audio_codec)
{
    std::vector<SettingsRow::Item> items;
    // For MP3 and Vorbis the list is just stereo and mono, without "Same as input", as the film
    // could have more channels than they take here.
    if (!HasStereoAtMost(audio_codec)) {
        items = {{"Same as input", kSameAsInput}, {"8 (7.1 channels)", 8}, {"7 (6.1 channels)", 7},
            {"6 (5.1 channels)", 6}, {"5 (4.1 channels)", 5}, {"4 (3.1 channels)", 4}, {"3 (2.1 channels)", 3}};
        // AAC loses the items 8 and 7. "Same as input" stays, because its value is 0.
        if (audio_codec == kCodecAac)
            std::erase_if(items, [](const SettingsRow::Item& item) { return item.value > 6; });
    }
    items.insert(items.end(), {{"2 (stereo)", 2}, {"1 (mono)", 1}});
    return items;
}

} // namespace

FFmpegFormatSettingsDialog::FFmpegFormatSettingsDialog(const VideoOutputSettings& present)
    : EncoderSettingsDialog(present)
    , m_codecs(GetFilmFormat(present.format).codecs)
    , m_channels(present.generic.keep_channels ? kSameAsInput : present.generic.channels)
{
    QualitySettings& sound = settings.generic.audio;
    // A bitrate stored for another codec may be too large: 320 with AAC becomes 256, with Vorbis
    // 64.
    sound.bitrate = std::min(sound.bitrate, LargestSoundBitrate(settings.generic.audio_codec));
}

// What the installed FFmpeg can encode.
std::vector<SettingsRow::Item> FFmpegFormatSettingsDialog::CodecItems(std::span<const int32_t> codecs) const
{
    std::vector<SettingsRow::Item> items;
    for (const auto& [codec, name] : kCodecNames) {
        // The limit concerns only ids up to kCodecPcm16; those above it pass whatever the limit
        // says.
        const bool is_allowed = !settings.limits.only_mpeg4_and_h264 || codec > kCodecPcm16 || IsMpeg4OrH264(codec);
        if (std::ranges::find(codecs, codec) != codecs.end() && is_allowed && HasEncoder(codec))
            items.push_back({name, codec});
    }
    // Sorts by position in the format's list, so its first codec that can be encoded heads the
    // items. Each item was found there above, so no position is the end.
    std::ranges::sort(items, {}, [&](const SettingsRow::Item& item) { return std::ranges::find(codecs, item.value); });
    return items;
}

std::vector<SettingsRow> FFmpegFormatSettingsDialog::Rows()
{
    VideoOutputSettings::Generic& generic = settings.generic;
    std::vector<int32_t> bitrates = {5000, 2000, 1000, 500};
    if (m_codecs.has_large_bitrates)
        bitrates.insert(bitrates.begin(), {80000, 40000, 25000, 10000});
    std::vector<int32_t> sound_bitrates = {320, 192, 128, 96, 64};
    // AAC keeps 192 and below, Vorbis only 64. The row still accepts typed numbers up to
    // kFileBitrates.largest, which is why OnOK checks again.
    std::erase_if(sound_bitrates, [&](int32_t bitrate) { return bitrate > LargestSoundBitrate(generic.audio_codec); });
    return {
        {.kind = Kind::Group, .text = "Video"},
        {.kind = Kind::List,
            .text = "Compressor:",
            .field = generic.video_codec,
            .value = kCodecH264,
            .items = CodecItems(m_codecs.video_codecs)},
        LQualityRow("Video Quality/Bitrate:", generic.video, bitrates, kFileBitrates.largest),
        LLosslessRow(generic.video),
        LKeyFrameRow(generic.video),
        {.kind = Kind::Group, .text = "Audio"},
        {.kind = Kind::List,
            .text = "Compressor:",
            .field = generic.audio_codec,
            .items = CodecItems(m_codecs.audio_codecs)},
        {.kind = Kind::List,
            .text = "Preferred Channel Numbers:",
            .field = m_channels,
            .value = 2,
            .items = ChannelItems(generic.audio_codec)},
        LQualityRow("Audio Quality/Bitrate:", generic.audio, sound_bitrates, kFileBitrates.largest),
    };
}

void FFmpegFormatSettingsDialog::OnUpdate()
{
    VideoOutputSettings::Generic& generic = settings.generic;
    const int32_t codec = Chosen(generic.video_codec);
    ShowRow(generic.video.lossless_type, m_codecs.can_be_lossless && IsMpeg4OrH264(codec));
    EnableRow(generic.video.lossless_type, !settings.limits.only_mpeg4_and_h264);
    ShowRow(generic.video.use_keyframe_interval, codec == kCodecH264 || codec == kCodecH265);
    EncoderSettingsDialog::OnUpdate();
}

// A Flash film has either its old codecs or the new ones.
void FFmpegFormatSettingsDialog::OnCommand(int32_t command, int32_t extra)
{
    VideoOutputSettings::Generic& generic = settings.generic;
    const bool is_video = command == ControlOf(generic.video_codec);
    if (settings.format != VideoFormat::Flv || (!is_video && command != ControlOf(generic.audio_codec)))
        return EncoderSettingsDialog::OnCommand(command, extra);
    // The list that was just changed decides for both: choosing AAC also selects H264, and
    // choosing FLV1 also selects MP3.
    const bool is_new = is_video ? Chosen(generic.video_codec) == kCodecH264 : Chosen(generic.audio_codec) == kCodecAac;
    Choose(generic.video_codec, is_new ? kCodecH264 : kCodecFlashVideo);
    Choose(generic.audio_codec, is_new ? kCodecAac : kCodecMp3);
    // Must be set before SetItems, which chooses the field's value among the new items.
    m_channels = is_new ? kSameAsInput : 2;
    SetItems(m_channels, ChannelItems(generic.audio_codec));
}

bool FFmpegFormatSettingsDialog::OnOK()
{
    if (!EncoderSettingsDialog::OnOK())
        return false;
    VideoOutputSettings::Generic& generic = settings.generic;
    const int32_t largest = LargestSoundBitrate(generic.audio_codec);
    // Only Vorbis and AAC have a limit below 320, so the message needs no other names. AAC at 300
    // is refused with 256 as the maximum, unless the quality scale is in use.
    if (!generic.audio.use_quality_scale && generic.audio.bitrate > largest && largest < 320)
        return Refuse(
            ControlOf(generic.audio.bitrate), LFormat("Maximum bit rate supported for %s encoder is %ikbps",
                                                  generic.audio_codec == kCodecVorbis ? "Vorbis" : "AAC", largest));
    // Keeps the maximum from lying below the bitrate: 5000 with a maximum of 2000 raises the
    // maximum to 5000.
    if (!generic.video.use_quality_scale)
        generic.video.max_bitrate = std::max(generic.video.max_bitrate, generic.video.bitrate);
    // The lossless row is hidden for these codecs, but its field may still hold an earlier choice.
    if (!IsMpeg4OrH264(generic.video_codec))
        generic.video.lossless_type = 0;
    // The reverse of the constructor. With "Same as input" the former channels value is left as it
    // was, so 0 is never stored as a count.
    generic.keep_channels = m_channels == kSameAsInput;
    if (!generic.keep_channels)
        generic.channels = m_channels;
    return true;
}
