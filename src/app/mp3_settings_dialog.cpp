/*
 * Lets the user edit a set of MP3 encoder settings in a modal window and hands them back only on
 * OK. CreateControls builds the window, then Show copies settings into the controls, first the
 * defaults and then the caller's. From there on the controls hold the state: OnUpdate enables what
 * fits the chosen bitrate mode, and Restore Defaults calls Show again. OnOK gathers the controls
 * into a copy, has FindFault check it, and only then overwrites the caller's settings and saves
 * them.
 */
#include "app/mp3_settings_dialog.h"

#include "audioformats/mp3_encoder_settings.h"
#include "windows/content_view.h"
#include "windows/dialogs/encoder_options_dialog.h"
#include "windows/help.h"

namespace {

// The labels of the bitrate and quality lists need ids of their own because OnUpdate disables them
// along with their lists.
enum : int32_t {
    kBitRates = 101,
    kConstant = 102,
    kConstantRate = 104,
    kConstantRateLabel = 105,
    kHighQuality = 106,
    kVariable = 107,
    kLowestRate = 109,
    kLowestRateLabel = 110,
    kHighestRate = 111,
    kHighestRateLabel = 112,
    kQuality = 113,
    kQualityLabel = 114,
    kOther = 115,
    kChannelMode = 116,
    kChannelModeLabel = 117,
    kErrorProtection = 118,
    kRestoreDefaults = 119,
};

// In kbit/s.
constexpr const char* kRates[] = {
    "8", "16", "24", "32", "40", "48", "56", "64", "80", "96", "112", "128", "160", "192", "224", "256", "320"};
// The position is the value that is stored: Show selects by index and OnOK reads the index back,
// so "9 (Lowest)" has to stay at index 9.
constexpr const char* kQualities[] = {"0 (Highest)", "1", "2", "3", "4", "5", "6", "7", "8", "9 (Lowest)"};
constexpr const char* kChannelModes[] = {"Stereo", "Joint", "Force", "Mono", "Auto"}; // as MP3EncoderSettings has them

class MP3SettingsDialog : public LEncoderOptionsDialog {
public:
    explicit MP3SettingsDialog(MP3EncoderSettings& settings) : m_settings(settings) {}

    void CreateControls()
    {
        CreateGroupAt(kBitRates, "Bitrate", 18, 14, 524, 228);
        CreateRadioButtonAt(kConstant, "Constant Bitrate (CBR)", 30, 40, 498, 21);
        CreateList(kConstantRateLabel, "Bitrate (kbps):", kConstantRate, kRates, 54, 66);
        CreateCheckBoxAt(kHighQuality, "High Quality Encoding (Slower)", 54, 96, 474, 21);
        CreateRadioButtonAt(kVariable, "Variable Bitrate (VBR)", 30, 122, 498, 21);
        CreateList(kLowestRateLabel, "Minimum Bitrate (kbps):", kLowestRate, kRates, 54, 148);
        CreateList(kHighestRateLabel, "Maximum Bitrate (kbps):", kHighestRate, kRates, 54, 178);
        CreateList(kQualityLabel, "Quality:", kQuality, kQualities, 54, 208);
        CreateGroupAt(kOther, "Other", 18, 252, 524, 86);
        CreateList(kChannelModeLabel, "Channel Encoding Mode:", kChannelMode, kChannelModes, 30, 278);
        CreateCheckBoxAt(kErrorProtection, "Include CRC to Detect Errors", 30, 308, 498, 21);
        CreateHelpButtonAt(18, 348);
        CreatePushButtonAt(kRestoreDefaults, "Restore Defaults", 156, 348, 160, 21);
        CreateCancelButtonAt(330, 348, 100);
        CreateOkButtonAt(444, 348, 100);

        Show({}); // what a list doesn't have leaves it at its default
        Show(m_settings);
    }

private:
    // Puts a label and its list on one row. Lists start at 304 whatever the indent, so the label
    // gets what is left: 249 wide at an indent of 54, 273 at 30. The entries are added here
    // because Show, which runs after all lists exist, can only select what is already in them.
    void CreateList(
        int32_t label, const char* text, int32_t id, std::span<const char* const> items, double left, double top)
    {
        constexpr double kLeft = 304;
        CreateStaticTextAt(label, text, {}, left, top + 2, kLeft - left - 1, 21);
        CreatePullDownAt(id, kLeft, top, 224, 21);
        PullDownAddItems(id, items);
    }

    // Rates are selected by their text, so 128 looks for the entry "128"; quality and channel mode
    // are selected by index.
    void Show(const MP3EncoderSettings& settings)
    {
        RadioSetCheck(settings.constant_bit_rate ? kConstant : kVariable, true);
        PullDownSelectText(kConstantRate, std::to_string(settings.cbr_bit_rate));
        SetItemCheck(kHighQuality, settings.high_quality);
        PullDownSelectText(kLowestRate, std::to_string(settings.vbr_min_bit_rate));
        PullDownSelectText(kHighestRate, std::to_string(settings.vbr_max_bit_rate));
        PullDownSelect(kQuality, settings.vbr_quality);
        PullDownSelect(kChannelMode, settings.channel_mode);
        SetItemCheck(kErrorProtection, settings.error_protection);
    }

    // Enables the controls of one bitrate mode and disables those of the other. Disabled ones keep
    // their values, and OnOK stores these too, so switching modes loses nothing.
    void OnUpdate() override
    {
        const bool is_constant = GetItemCheck(kConstant);
        for (const int32_t id : {kConstantRate, kConstantRateLabel, kHighQuality})
            LSetViewEnabled(GetItem(id), is_constant);
        for (const int32_t id :
            {kLowestRate, kLowestRateLabel, kHighestRate, kHighestRateLabel, kQuality, kQualityLabel})
            LSetViewEnabled(GetItem(id), !is_constant);

        // The rate that counts is the lowest the encoder may use: the constant one, or the minimum
        // of a variable range. At 16 the mode is forced to mono and its list disabled; at 24 the
        // list is free again.
        constexpr int32_t kLeastForStereo = 24;
        const bool has_room = PullDownGetSelectedInt(is_constant ? kConstantRate : kLowestRate) >= kLeastForStereo;
        // The list's enabled state tells who chose mono. If it is still disabled from an earlier
        // update, mono was forced and the default mode comes back; if it is enabled, the user's
        // choice stays. This must be read before the state is set anew below.
        if (!has_room)
            PullDownSelect(kChannelMode, MP3EncoderSettings::kMono);
        else if (!GetItem(kChannelMode)->isEnabled()) // nobody has chosen mono
            PullDownSelect(kChannelMode, MP3EncoderSettings().channel_mode);
        LSetViewEnabled(GetItem(kChannelMode), has_room);
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        // Only the controls change here. The caller's settings keep their values until OK, so
        // Cancel still undoes a restore.
        if (command == kRestoreDefaults)
            Show({});
        LEncoderOptionsDialog::OnCommand(command, extra);
    }

    void OnHelp() override { ShowHelpPage(ContentView(), "mp3"); }

    bool OnOK() override
    {
        // Starts from the present settings so that fields without a control here, such as
        // bit_rate_control_method, keep their values.
        MP3EncoderSettings chosen = m_settings;
        chosen.constant_bit_rate = GetItemCheck(kConstant);
        chosen.cbr_bit_rate = uint16_t(PullDownGetSelectedInt(kConstantRate));
        chosen.high_quality = GetItemCheck(kHighQuality);
        chosen.vbr_min_bit_rate = uint16_t(PullDownGetSelectedInt(kLowestRate));
        chosen.vbr_max_bit_rate = uint16_t(PullDownGetSelectedInt(kHighestRate));
        chosen.vbr_quality = uint8_t(PullDownGetSelection(kQuality));
        chosen.channel_mode = uint8_t(PullDownGetSelection(kChannelMode));
        chosen.error_protection = GetItemCheck(kErrorProtection);
        // A fault keeps the window open with m_settings untouched.
        if (const char* const fault = FindFault(chosen)) {
            ShowBubbleTip(m_tip, kHighestRate, fault);
            return false;
        }
        m_settings = chosen;
        m_settings.Save();
        return true;
    }

    // Returns the text to show, or null if the rates can be used together. With a constant bitrate
    // the VBR limits are not checked, even if they contradict each other.
    static const char* FindFault(const MP3EncoderSettings& chosen)
    {
        constexpr uint8_t kAverageBitRate = 2; // the limits don't count then
        if (chosen.constant_bit_rate || chosen.bit_rate_control_method == kAverageBitRate)
            return nullptr;
        // Both limits must be passed for a refusal: 24 to 192 is refused, while 24 to 160 and 32
        // to 320 are accepted.
        if (chosen.vbr_max_bit_rate > 160 && chosen.vbr_min_bit_rate < 32)
            return "Your VBR minimum and maximum bitrates are too far apart, which will cause problems with the "
                   "encoder. "
                   "The minimum rate must be above 32 or the maximum rate below 160.";
        // Equal rates are allowed. A minimum of 160 with a maximum of 128 gets past the test above
        // and is caught here.
        if (chosen.vbr_max_bit_rate < chosen.vbr_min_bit_rate)
            return "Your VBR maximum bitrate cannot be smaller than the minimum bitrate.";
        return nullptr;
    }

    // The caller's own object, which has to outlive the dialog; OnOK writes to it.
    MP3EncoderSettings& m_settings;
    BubbleTip m_tip;
};

} // namespace

bool LRunMP3EncoderOptionsDialog(MP3EncoderSettings& settings, platform::View* parent)
{
    MP3SettingsDialog dialog(settings);
    return dialog.DoModal(
        parent, {.title = "MP3 Encoder Options",
                    .width = 560,
                    .height = 385,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); },
                    .closable = false});
}
