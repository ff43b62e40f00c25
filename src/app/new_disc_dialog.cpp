/*
 * Asks which type of disc to create and what to call it, and leaves the answer in the settings.
 * The table kDiscLooks drives the window: it gives one radio button per entry, and RowsHeight
 * moves everything below them down to match. CreateControls preselects the type used last,
 * OnCommand fills in the default name when another type is picked, and OnOK checks the name before
 * it stores anything.
 */
#include "app/new_disc_dialog.h"

#include "app/disc_looks.h"
#include "compilation/disc_names.h"
#include "compilation/disc_types.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/help.h"

namespace {

enum : int32_t { kGroup = 102, kName = 111, kNameLabel, kNotAgain, kFirstType = 120 }; // the last: there may be more

// The distance from one radio button to the next.
constexpr int32_t kRow = 26;

// Layout and window height both build on this, so a new entry in kDiscLooks needs no other change
// here. Five entries would take 130, putting the buttons at 242 in a window 279 high.
int32_t RowsHeight()
{
    return kRow * int32_t(std::size(kDiscLooks));
}

class NewDiscDialog : public LDialog {
public:
    explicit NewDiscDialog(bool can_be_switched_off) : m_can_be_switched_off(can_be_switched_off) {}

    void CreateControls()
    {
        CreateGroupAt(kGroup, "What type of disc are you burning", 18, 14, 356, 62 + RowsHeight());
        RadioBeginGroup();
        // The index of a look gives both its id and its row: the third gets kFirstType + 2 and
        // sits 52 below the first.
        for (int32_t i = 0; const DiscLook& look : kDiscLooks) {
            CreateRadioButtonAt(kFirstType + i, look.title, 30, 40 + kRow * i, 330, 21);
            SetItemToolTip(kFirstType + i, look.tip, {});
            i++;
        }
        CreateStaticTextAt(kNameLabel, "Name of the Disc:", {}, 30, 42 + RowsHeight(), 162, 21);
        CreateTextInputAt(kName, {}, 200, 40 + RowsHeight(), 160);
        SetItemToolTip(kName, "The name of the Disc (16 characters)", {});
        if (m_can_be_switched_off)
            CreateCheckBoxAt(kNotAgain, "Do not show this window again", 18, 86 + RowsHeight(), 356, 21);
        const int32_t buttons = 112 + RowsHeight();
        CreateHelpButtonAt(18, buttons);
        CreateOkButtonAt(274, buttons, 100, "Create");
        CreateCancelButtonAt(160, buttons, 100);

        // A stored number that is no known disc type counts as an audio CD.
        const auto last = FindDiskType(LSettings::GetInt32("Settings", "DiskType", kAudioCd));
        if (const DiscLook* const look = FindDiscLook(last.value_or(kAudioCd))) {
            // The subtraction turns the pointer into an index, so FindDiscLook has to return an
            // element of kDiscLooks itself and not a copy.
            RadioSetCheck(kFirstType + int32_t(look - kDiscLooks), true);
            SetItemText(kName, GetDefaultDiscName(look->type));
        }
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "wizarddlg"); }

    // Walks ids and looks in step, in the order in which CreateControls numbered them. If no
    // button is checked the answer is an audio CD.
    DiskType SelectedType() const
    {
        for (int32_t id = kFirstType; const DiscLook& look : kDiscLooks)
            if (GetItemCheck(id++))
                return look.type;
        return kAudioCd;
    }

    void OnUpdate() override
    {
        for (int32_t id : {kName, kNameLabel})
            LSetViewEnabled(GetItem(id), SelectedType() != kAudioCd);
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        // Only the radio buttons are handled here; other commands go to the base class.
        if (command < kFirstType || command >= kFirstType + int32_t(std::size(kDiscLooks)))
            return LDialog::OnCommand(command, extra);
        // Picking a type replaces whatever was typed as the name, unless that type has no default
        // name.
        if (const std::string name = GetDefaultDiscName(SelectedType()); !name.empty())
            SetItemText(kName, name);
    }

    bool OnOK() override
    {
        const DiskType disk_type = SelectedType();
        const std::string name = TrimSpaces(GetItemText(kName));
        // An audio CD's name can't be edited here and a default name wasn't typed, so neither has
        // to pass CheckDiscName.
        const bool is_known = disk_type == kAudioCd || name == GetDefaultDiscName(disk_type);
        if (const std::string refusal = is_known ? "" : CheckDiscName(name); !refusal.empty()) {
            SetFocus(kName);
            ShowBubbleTip(m_tip, kName, refusal);
            return false;
        }
        NoteWhetherToShow();
        RememberDiscType(disk_type);
        LSettings::SetString("Settings", "DiskLabel", name);
        if (!name.empty())
            SetDefaultDiscName(disk_type, name);
        return true;
    }

    // Whoever doesn't want this window need not create a disc to say so.
    bool OnCancel() override
    {
        // The check box is the one thing that Cancel stores.
        NoteWhetherToShow();
        return true;
    }

    void NoteWhetherToShow()
    {
        // The check box exists only if m_can_be_switched_off is true, so that is tested first.
        // Leaving it unticked writes nothing.
        if (m_can_be_switched_off && GetItemCheck(kNotAgain))
            LSettings::SetString("Settings", "ShowWizard", "0");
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
                    .height = 149 + RowsHeight(),
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
