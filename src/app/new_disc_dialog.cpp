#include "app/new_disc_dialog.h"

#include "compilation/disc_names.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/help.h"

#include <algorithm>
#include <iterator>

namespace {

enum : int32_t { kGroup = 102, kFirstType = 103, kName = 111, kNameLabel = 112, kNotAgain = 113 };

struct Choice {
    DiskType disk_type;
    const char* text;
    const char* tip;
};

constexpr Choice kChoices[] = {
    {kAudioCd, "Audio CD", "Burn a standard audio CD playable in a stereo/CD Player"},
    {kMp3Cd, "MP3 CD", "Burn a CD of MP3 audio files playable on a device supporting MP3 playback."},
    {kMp3Dvd, "MP3 DVD", "Burn a DVD of MP3 audio files playable on a device supporting MP3 playback."},
    {kDataCd, "Data CD", "Burn a data CD for files readable on a PC. You can also create a MP3 CD this way"},
    {kVideoDvd, "Video DVD",
        "Burn a video DVD for a movie playable on a standalone DVD player. This does not author the video files"},
    {kDataDvd, "Data DVD",
        "Burn a data DVD for files readable on a PC or even a DVD Player. This does not create DVD Videos"},
    {kVideoBluRay, "Video Blu-ray (BD)", "Burn a video Blu-ray for a movie playable on a standalone Blu-ray player."},
    {kDataBluRay, "Data Blu-ray (BD)", "Burn a data Blu-ray for files readable on a PC or a Blu-ray Player."},
};

// The choice that a disc type belongs to, whatever its file system is; -1 for none.
int FindChoice(DiskType disk_type)
{
    if (GetDiscFamily(disk_type) == DiscFamily::Data)
        disk_type = GetDataType(GetDiskTypeClass(disk_type), DataFileSystem::IsoJoliet);
    const auto choice = std::ranges::find(kChoices, disk_type, &Choice::disk_type);
    return choice == std::end(kChoices) ? -1 : int(choice - std::begin(kChoices));
}

class NewDiscDialog : public LDialog {
public:
    explicit NewDiscDialog(bool can_be_switched_off) : m_can_be_switched_off(can_be_switched_off) {}

    void CreateControls()
    {
        CreateGroupAt(kGroup, "What type of disc are you burning", 18, 14, 356, 270);
        RadioBeginGroup();
        for (int32_t i = 0; const Choice& choice : kChoices) {
            CreateRadioButtonAt(kFirstType + i, choice.text, 30, 40 + 26 * i, 330, 21);
            SetItemToolTip(kFirstType + i, choice.tip, {});
            i++;
        }
        CreateStaticTextAt(kNameLabel, "Name of the Disc:", {}, 30, 250, 162, 21);
        CreateTextInputAt(kName, {}, 200, 248, 160);
        SetItemToolTip(kName, "The name of the Disc (16 characters)", {});
        if (m_can_be_switched_off)
            CreateCheckBoxAt(kNotAgain, "Do not show this window again", 18, 294, 356, 21);
        CreateHelpButtonAt(18, 320);
        CreateOkButtonAt(274, 320, 100, "Create");
        CreateCancelButtonAt(160, 320, 100);

        const auto last = FindDiskType(LSettings::GetInt32("Settings", "DiskType", kAudioCd));
        if (const int choice = FindChoice(last.value_or(kAudioCd)); choice >= 0) {
            RadioSetCheck(kFirstType + choice, true);
            SetItemText(kName, GetDefaultDiscName(kChoices[choice].disk_type));
        }
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "wizarddlg"); }

    DiskType SelectedType() const
    {
        for (int32_t i = 0; const Choice& choice : kChoices)
            if (GetItemCheck(kFirstType + i++))
                return choice.disk_type;
        return kAudioCd;
    }

    void OnUpdate() override
    {
        for (int32_t id : {kName, kNameLabel})
            LSetViewEnabled(GetItem(id), SelectedType() != kAudioCd);
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        if (command < kFirstType || command >= kFirstType + int32_t(std::size(kChoices)))
            return LDialog::OnCommand(command, extra);
        if (const std::string name = GetDefaultDiscName(SelectedType()); !name.empty())
            SetItemText(kName, name);
    }

    bool OnOK() override
    {
        const DiskType disk_type = SelectedType();
        const std::string name = TrimSpaces(GetItemText(kName));
        if (const std::string refusal = CheckDiscName(name); disk_type != kAudioCd && !refusal.empty()) {
            SetFocus(kName);
            ShowBubbleTip(m_tip, kName, refusal);
            return false;
        }
        if (m_can_be_switched_off && GetItemCheck(kNotAgain))
            LSettings::SetString("Settings", "ShowWizard", "0");
        LSettings::SetInt("Settings", "DiskType", disk_type);
        LSettings::SetString("Settings", "DiskLabel", name);
        if (!name.empty())
            SetDefaultDiscName(disk_type, name);
        return true;
    }

    bool m_can_be_switched_off;
    BubbleTip m_tip;
};

} // namespace

bool RunNewDiscDialog(platform::View* parent, bool can_be_switched_off)
{
    NewDiscDialog dialog(can_be_switched_off);
    return dialog.DoModal(
        parent, {.title = "Select a New Disc to Burn",
                    .width = 392,
                    .height = 357,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
