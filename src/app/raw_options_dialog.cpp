/*
 * Asks for the codec, sample rate and channels of raw sound, and keeps them in one section of the
 * settings. CreateControls shows the stored format, with the two match flags turned into the first
 * choice of their lists. Restore Defaults changes just the controls. OnOK checks the rate, turns
 * the choices back into m_format and stores it, so nothing is written before that.
 */
#include "app/raw_options_dialog.h"

#include "audioformats/raw_audio.h"
#include "foundation/texts/text_utilities.h"
#include "sound/format_choices.h"
#include "windows/content_view.h"
#include "windows/dialogs/encoder_options_dialog.h"
#include "windows/help.h"

namespace {

enum : int32_t {
    kFormat = 101,
    kFormatLabel = 102,
    kSampleRate = 103,
    kSampleRateLabel = 104,
    kChannels = 105,
    kChannelsLabel = 106,
    kRestoreDefaults = 107,
};

constexpr int32_t kMatchSource = 0; // of both lists; such files can't tell it, so it is what they mostly have

// In the order of LRawAudioFormat::Codec.
constexpr const char* kFormats[] = {"Dialogic ADPCM", "G711 uLaw", "G711 aLaw", "16 bit PCM (Intel Endian)",
    "8 bit unsigned", "8 bit signed", "16 bit PCM (Big Endian)", "32 bit float (Intel Endian)",
    "32 bit float (Big Endian)"};

class LRawOptionsDialog : public LEncoderOptionsDialog {
public:
    explicit LRawOptionsDialog(std::string_view section)
        : m_section(section), m_usual(LUsualRawAudioFormat(section)), m_format(LLoadRawAudioFormat(section))
    {
    }

    // Runs from the createControls callback of DoModal, not from the constructor. The lists are
    // filled before the selections at the end are made.
    void CreateControls()
    {
        CreateStaticTextAt(kFormatLabel, "Format:", {}, 18, 16, 261, 21);
        CreatePullDownAt(kFormat, 280, 14, 262, 21);
        PullDownAddItems(kFormat, kFormats);
        CreateStaticTextAt(kSampleRateLabel, "Sample rate:", {}, 18, 46, 262, 21);
        // Unlike the two pull-downs, this one can hold a rate that isn't in its list, which is why
        // OnOK reads its text and checks the range.
        CreateComboBoxAt(kSampleRate, 280, 44, 262);
        ComboAddItems(kSampleRate, kSampleRateChoices);
        CreateStaticTextAt(kChannelsLabel, "Channels:", {}, 18, 78, 261, 21);
        CreatePullDownAt(kChannels, 280, 76, 262, 21);
        PullDownAddItems(kChannels, kChannelChoices);
        CreateSeparatorAt(kButtonRowSeparator, 18, 106, 524);
        CreateHelpButtonAt(18, 122);
        CreatePushButtonAt(kRestoreDefaults, "Restore Defaults", 140, 122, 176, 21);
        CreateCancelButtonAt(330, 122, 100);
        CreateOkButtonAt(444, 122, 100);

        // The codec serves directly as the index into kFormats, and OnOK stores the index as the
        // codec. An entry in the wrong place would silently change what stored settings mean.
        PullDownSelect(kFormat, m_format.codec);
        // A stored rate of 0 is shown as a match too, in keeping with OnOK, where 0 stands for
        // just that.
        if (m_format.match_source_sample_rate || m_format.sample_rate == 0)
            ComboSelect(kSampleRate, kMatchSource);
        else
            ComboSetText(kSampleRate, LFormat("%d Hz", m_format.sample_rate));
        PullDownSelect(
            kChannels, m_format.match_source_channels ? kMatchSource : LChoiceFromChannels(m_format.channels));
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "rawaudio"); }

    void OnCommand(int32_t command, int32_t extra) override
    {
        if (command != kRestoreDefaults)
            return LEncoderOptionsDialog::OnCommand(command, extra);
        // The rate and channels go back to matching the source, not to the numbers in m_usual;
        // those are filled in by OnOK.
        PullDownSelect(kFormat, m_usual.codec);
        ComboSelect(kSampleRate, kMatchSource);
        PullDownSelect(kChannels, kMatchSource);
    }

    bool OnOK() override
    {
        constexpr int64_t kLowest = 6000, kHighest = 196000;
        // Read in 64 bits so that the range test sees the whole number: 4295011396 cut to 32 bits
        // would pass as 44100.
        const int64_t rate = LStringToInt64(ComboGetText(kSampleRate)); // "Match Source" is none
        // Both limits are allowed: 6000 passes, 5999 doesn't. The test comes before m_format is
        // touched, so a refused rate leaves it as it was.
        if (rate != 0 && (rate < kLowest || rate > kHighest)) {
            SetFocus(kSampleRate);
            ShowBubbleTip(
                m_tip, kSampleRate, LFormat("Please select a sample rate between %d and %d.", kLowest, kHighest));
            return false;
        }
        m_format.match_source_sample_rate = rate == 0;
        // When the source is matched, the usual rate replaces an earlier explicit one, so a former
        // 8000 doesn't stay behind the flag.
        m_format.sample_rate = rate == 0 ? m_usual.sample_rate : int32_t(rate);
        const int32_t channels = PullDownGetSelection(kChannels);
        m_format.match_source_channels = channels == kMatchSource;
        m_format.channels = channels == kMatchSource ? m_usual.channels : LChannelsFromChoice(channels);
        m_format.codec = PullDownGetSelection(kFormat);
        m_format.Store(m_section);
        return true;
    }

    // Only a view: the caller's text must outlive the dialog.
    const std::string_view m_section;
    // What Restore Defaults and the match choices fall back on, while m_format begins with what is
    // stored.
    const LRawAudioFormat m_usual;
    LRawAudioFormat m_format;
    BubbleTip m_tip;
};

} // namespace

bool RunRawEncoderOptionsDialog(platform::View* parent, std::string_view section)
{
    LRawOptionsDialog dialog(section);
    return dialog.DoModal(
        parent, {.title = section == kVoxAudioSection ? "Vox Encoder Options" : "Raw Encoder Options",
                    .width = 560,
                    .height = 159,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
