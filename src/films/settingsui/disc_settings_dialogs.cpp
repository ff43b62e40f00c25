/*
 * Describes the settings of DVD and Blu-ray films as lists of rows, from which the base class
 * builds, fills and reads the controls. The rows refer to fields of the dialog's own settings, so
 * what is read from a control lands there directly. The DVD dialog also tells a television
 * standard that was merely found from one that was chosen, and removes the found one from the
 * stored settings after saving. Its High and Medium qualities are presets that overwrite the
 * fields of the custom rows.
 */
#include "films/settingsui/disc_settings_dialogs.h"

#include "foundation/settings/settings.h"

using Kind = SettingsRow::Kind;

namespace {

enum Quality : int32_t { kHigh, kMedium, kCustom };

constexpr const char *kPal = "VOB_PAL", *kWideScreen = "VOB_WideScreen"; // as the settings are stored

// The maximum points to another field and is read when OK is pressed, not when the row is made.
// With a maximum of 4000, an average of 5000 is refused then, even if the maximum was 9000 when
// the dialog opened.
SettingsRow BitrateRow(const char* text, int32_t& field, const char* tip, const int32_t* maximum = nullptr)
{
    return {.kind = Kind::Number,
        .text = text,
        .field = field,
        .items = LNumberItems({9000, 4000, 2520, 1150}),
        .least = kMpegBitrates.least,
        .largest = kMpegBitrates.largest,
        .tip = tip,
        .maximum = maximum};
}

} // namespace

DvdSettingsDialog::DvdSettingsDialog(const VideoOutputSettings& present) : EncoderSettingsDialog(present)
{
    // A missing stored value means that nobody has chosen yet, so the present one counts as found.
    // With a stored value the optional stays empty, and Save leaves that value alone.
    if (!LSettings::FindString(settings.section, kPal))
        m_found_pal = settings.vob.pal;
    if (!LSettings::FindString(settings.section, kWideScreen))
        m_found_widescreen = settings.vob.widescreen;
}

void DvdSettingsDialog::TakeDefaults(const VideoOutputSettings& defaults)
{
    settings.vob = defaults.vob;
    // Defaults count as found too: unless a standard is chosen afterwards, Save removes the stored
    // values.
    m_found_pal = settings.vob.pal;
    m_found_widescreen = settings.vob.widescreen;
}

// What was only found would hold for the films of all later discs, too.
void DvdSettingsDialog::Save() const
{
    EncoderSettingsDialog::Save();
    // Runs after the base class has saved, so that the removal has the last word. An empty
    // optional equals neither true nor false, hence a chosen standard is kept. No row edits the
    // wide screen, so a found one is still equal here.
    if (m_found_pal == settings.vob.pal)
        LSettings::DeleteValue(settings.section, kPal);
    if (m_found_widescreen == settings.vob.widescreen)
        LSettings::DeleteValue(settings.section, kWideScreen);
}

std::vector<SettingsRow> DvdSettingsDialog::Rows()
{
    // The rows of one radio group share a field and differ in their value. The audio list carries
    // the default bitrate as its value, to be selected when the stored one is not among the items.
    VideoOutputSettings::Vob& vob = settings.vob;
    return {
        {.kind = Kind::Group, .text = "TV System"},
        {.kind = Kind::Radio,
            .text = "NTSC",
            .field = vob.pal,
            .value = false,
            .tip = "NTSC is the TV standard used in the US, Japan and some other countries. Check your DVD player for "
                   "the format it supports."},
        {.kind = Kind::Radio,
            .text = "PAL",
            .field = vob.pal,
            .value = true,
            .tip = "PAL is the system used in Europe, Australia and many other countries. Check your DVD player for "
                   "the format it supports."},
        {.kind = Kind::Group, .text = "Quality"},
        {.kind = Kind::Radio,
            .text = "High Quality (slow encoding and larger size)",
            .field = vob.quality,
            .value = kHigh,
            .tip = "This will encode your movies using the highest quality. This will mean slow encoding times and "
                   "larger file sizes but a better video. Use this for high action videos."},
        {.kind = Kind::Radio,
            .text = "Medium Quality (faster encoding and moderate size)",
            .field = vob.quality,
            .value = kMedium,
            .tip = "This will use a medium quality, with faster encoding and smaller file sizes. This is fine for slow "
                   "action videos."},
        {.kind = Kind::Radio,
            .text = "Custom settings (may produce a non-compliant DVD)",
            .field = vob.quality,
            .value = kCustom,
            .tip = "Here you can customize the encoding of your video, mainly consider the interlaced option if your "
                   "movie is scrambled."},
        BitrateRow("Maximum Video Bitrate:", vob.max_bitrate,
            "A higher maximum bitrate will increase the picture quality and file size."),
        BitrateRow("Average Video Bitrate:", vob.average_bitrate,
            "Higher values increase the quality and file size, but cannot exceed the max bitrate.", &vob.max_bitrate),
        {.kind = Kind::List,
            .text = "Audio Bitrate:",
            .field = vob.audio_bitrate,
            .value = VideoOutputSettings::Vob().audio_bitrate,
            .items = LNumberItems({32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384}),
            .tip = "This is the bitrate of the soundtrack. Generally a value of 128-192 is acceptable. Lower will have "
                   "noticeable effects and higher will have little effect."},
        {.kind = Kind::Check,
            .text = "Two Pass Encoding",
            .field = vob.two_pass,
            .tip = "This means the encoding will scan the file twice to distribute the bit of the average and maximum "
                   "bitrate across time. If considerably slows the encoding but significantly increases the quality of "
                   "the video for fast moving scenes."},
        {.kind = Kind::Check,
            .text = "Interlaced Video",
            .field = vob.interlaced,
            .tip = "A standard TV image is interlaced, while some high definition videos (and most downloaded videos) "
                   "are progressive (i.e. not interlaced). Select this appropriately."},
    };
}

void DvdSettingsDialog::OnUpdate()
{
    VideoOutputSettings::Vob& vob = settings.vob;
    // Asks the control and not the stored field, which changes its quality no sooner than OK. With
    // a preset these rows are greyed, which also exempts them from the range checks.
    const bool is_custom = Chosen(vob.quality) == kCustom;
    for (const SettingsField& field : {SettingsField(vob.max_bitrate), SettingsField(vob.average_bitrate),
             SettingsField(vob.audio_bitrate), SettingsField(vob.two_pass), SettingsField(vob.interlaced)})
        EnableRow(field, is_custom);
}

void DvdSettingsDialog::OnCommand(int32_t command, int32_t extra)
{
    VideoOutputSettings::Vob& vob = settings.vob;
    // Without the reset, a click on PAL where PAL was found would look unchanged to Save, and the
    // choice would be deleted.
    if (command == ControlOf(vob.pal, false) || command == ControlOf(vob.pal, true))
        m_found_pal.reset(); // also where it was shown already
    const bool is_high = command == ControlOf(vob.quality, kHigh);
    // Custom goes to the base class like other commands, so the numbers of the last preset stay as
    // a starting point.
    if (!is_high && command != ControlOf(vob.quality, kMedium))
        return EncoderSettingsDialog::OnCommand(command, extra);
    const VideoOutputSettings::Vob defaults;
    // High gives 9000 at most and 4000 on average, Medium 4000 and 1150. Both averages lie within
    // their maximum, as OnOK demands of rows in use.
    Choose(vob.max_bitrate, is_high ? 9000 : 4000);
    Choose(vob.average_bitrate, is_high ? 4000 : 1150);
    Choose(vob.audio_bitrate, defaults.audio_bitrate);
    Choose(vob.two_pass, defaults.two_pass);
    Choose(vob.interlaced, defaults.interlaced);
}

std::vector<SettingsRow> BluraySettingsDialog::Rows()
{
    // The frame rate is stored as the number beside each radio button, and 2 has none. A stored 2
    // therefore checks no button, and OK leaves it as it is until one is chosen.
    VideoOutputSettings::M2ts& m2ts = settings.m2ts;
    return {
        {.kind = Kind::Group, .text = "Video Quality"},
        LQualityRow("Video Quality/Bitrate (kbps):", m2ts.video, {40000, 25000, 10000, 5000, 2000, 1000, 500},
            kFilmBitrates.largest),
        {.kind = Kind::Group, .text = "Format"},
        {.kind = Kind::Radio,
            .text = "Progressive-scan, 24fps",
            .field = m2ts.frame_rate,
            .value = 1,
            .tip = "23.976 frames/second progressive, best for film"},
        {.kind = Kind::Radio,
            .text = "Interlaced, 25fps",
            .field = m2ts.frame_rate,
            .value = 3,
            .tip = "25 frames/second (50 fields/s) interlaced, may be better for high-framerate sources"},
        {.kind = Kind::Radio,
            .text = "Interlaced, 30fps",
            .field = m2ts.frame_rate,
            .value = 4,
            .tip = "29.97 frames/second (59.94 fields/s) interlaced, may be better for high-framerate sources"},
        {.kind = Kind::Radio,
            .text = "Auto Select",
            .field = m2ts.frame_rate,
            .value = 5,
            .tip = "Program automatically selects the best output framerate for the video"},
    };
}
