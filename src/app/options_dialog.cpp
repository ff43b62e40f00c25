/*
 * Shows the program's general settings in a modal window and writes them back on OK.
 * CreateControls lays out the window and ends with FillControls, which reads the stored values
 * into it. While it is open the controls alone hold the changes: OnUpdate enables what depends on
 * a check box, and OnCommand lets the user browse for the temporary folder. OnOK first has
 * CanBeUsed test that folder and stores nothing if it is refused.
 */
#include "app/options_dialog.h"

#include "app/disc_looks.h"
#include "foundation/files/folders.h"
#include "foundation/files/work_folder.h"
#include "foundation/settings/settings.h"
#include "services/consent.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/file_panels.h"
#include "windows/help.h"

namespace {

enum : int32_t {
    kGeneral = 102,
    kFolder = 104,
    kFolderLabel = 105,
    kBrowse = 106,
    kNoEject = 107,
    kNoEjectNote = 109,
    kAudio = 111,
    kNormalize = 112,
    kLevel = 113,
    kLevelLabel = 114,
    kVideo = 115,
    kLooped = 117,
    kData = 118,
    kDateLabel = 119,
    kModifiedDate = 122,
    kCreationDate = 123,
    kNews = 124,
};

constexpr const char* kNewsText = "Look for news and new versions on the Internet";

// The check box for news needs 32 more. CreateControls places the buttons 37 above this height, so
// they are at 460 with the box, and at 428, where it would have been, without it. The window must
// be opened with the same height.
int32_t OptionsHeight()
{
    return LCanAskForConsent() ? 497 : 465;
}

class OptionsDialog : public LDialog {
public:
    void CreateControls()
    {
        CreateGroupAt(kGeneral, "General", 18, 14, 684, 114);
        CreateStaticTextAt(kFolderLabel, "Temporary Data Folder:", {}, 30, 42, 266, 21);
        CreateTextInputAt(kFolder, {}, 304, 40, 344);
        CreatePushButtonAt(kBrowse, "...", 656, 40, 32, 21);
        CreateCheckBoxAt(kNoEject, "Disable Automatically Load before Burning/Eject after Burning", 30, 72, 658, 21);
        CreateStaticTextAt(kNoEjectNote,
            "Any written files will not be usable or visible until the disk is ejected and reloaded", {}, 54, 98, 634,
            21);
        CreateGroupAt(kAudio, "Audio CD", 18, 138, 684, 86);
        CreateCheckBoxAt(kNormalize, "Normalize the volume level of audio", 30, 164, 658, 21);
        CreateStaticTextAt(kLevelLabel, "Normalization percentage of peak - default to: 100%", {}, 50, 192, 541, 21);
        CreatePullDownAt(kLevel, 592, 190, 96, 21);
        CreateGroupAt(kVideo, "Video DVD", 18, 234, 684, 56);
        CreateCheckBoxAt(kLooped, "Create looped video DVD if it has no menu", 30, 260, 658, 21);
        CreateGroupAt(kData, "Data Discs", 18, 300, 684, 118);
        CreateStaticTextAt(kDateLabel, "Type of file date required on the disc:", {}, 30, 326, 658, 21);
        RadioBeginGroup();
        CreateRadioButtonAt(kModifiedDate, "File Modified Date", 54, 352, 634, 21);
        CreateRadioButtonAt(kCreationDate, "File Creation Date", 54, 378, 634, 21);
        if (LCanAskForConsent())
            CreateCheckBoxAt(kNews, kNewsText, 30, 428, 658, 21);
        const int32_t buttons = OptionsHeight() - 37;
        CreateHelpButtonAt(18, buttons);
        CreateOkButtonAt(602, buttons, 100);
        CreateCancelButtonAt(488, buttons, 100);

        static constexpr LToolTipText kTips[] = {
            {kFolder, "Location used by Orvelle for temporary files for audio and video encoding. Can use upto 6GB for "
                      "a full "
                      "Video DVD"},
            {kBrowse, "Choose another folder for temporary data"},
            {kNoEject, "Disables the ejecting of a disc after burning. Also disable the eject and load before "
                       "verifying a data "
                       "disc"},
            {kNormalize,
                "Update the volume of the audio to be a percentage of the maximum volume. This will make all tracks a "
                "similar volume."},
            {kLevel, "Normalization percentage"},
            {kLooped, "Create looped video DVD if it has no menu"},
            {kModifiedDate, "Record the file modified date on the burned data disc"},
            {kCreationDate, "Record the file creation date on the burned data disc"},
            {kNews,
                "Once a week at the most; tells the maker's server how Orvelle was installed and is used. Now and then "
                "Orvelle asks what you think of it"},
        };
        SetItemToolTips(kTips, {});
        FillControls();
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "optionsdlg"); }

    // Runs once all controls exist. Settings that were never stored appear with the defaults given
    // here.
    void FillControls()
    {
        SetItemText(kFolder, LGetTempFolder());
        // The box says the opposite of the setting: "0" in CDLoadEject means that it is ticked.
        // OnOK turns it round again.
        SetItemCheck(kNoEject, LSettings::GetString("CDRecorder", "CDLoadEject", "1") == "0");
        const int level = LSettings::GetInt32("Settings", "NormalizeLevel"); // as the window shows it
        for (const NormalizeLook& look : kNormalizeLooks)
            if (look.percent > 0)
                PullDownAddItem(kLevel, look.title);
        // Makes sure that something is selected, should the list have no entry with the text
        // looked for next.
        PullDownSelect(kLevel, 0);
        // Levels outside 80 to 105 are shown as 100%. A stored 90 selects "90%"; a stored 0
        // unticks the box below and leaves 100% ready for when it is ticked again. The titles must
        // have this form to be found.
        PullDownSelectText(kLevel, LFormat("%d%%", level < 80 || level > 105 ? 100 : level));
        SetItemCheck(kNormalize, level != 0);
        SetItemCheck(kLooped, LSettings::GetInt32("Settings", "LoopedDVD") != 0);
        const bool by_creation = LSettings::GetString("Settings", "FileModifiedDate", "1").starts_with("0");
        SetItemCheck(kNews, LHasConsent());
        RadioSetCheck(by_creation ? kCreationDate : kModifiedDate, true);
    }

    void OnUpdate() override
    {
        for (int32_t id : {kLevel, kLevelLabel})
            LSetViewEnabled(GetItem(id), GetItemCheck(kNormalize));
        LSetViewEnabled(GetItem(kNoEjectNote), GetItemCheck(kNoEject));
    }

    // The picker starts at the folder in the text field. The field changes only if a folder was
    // picked and can be used; the setting itself waits for OK.
    void OnCommand(int32_t command, int32_t extra) override
    {
        if (command != kBrowse)
            return LDialog::OnCommand(command, extra);
        std::string folder = GetItemText(kFolder);
        if (LBrowseForFolder(ContentView(), folder, "Temporary File location", {}, folder) &&
            CanBeUsed(folder, kBrowse))
            SetItemText(kFolder, folder);
    }

    // Accepts only an absolute path to a folder that can be written in, so an empty field is
    // refused as well. On refusal the focus and the tip go to the given control: the browse button
    // after picking, the text field on OK.
    bool CanBeUsed(const std::string& folder, int32_t control)
    {
        if (folder.starts_with('/') && LCanWriteInFolder(folder))
            return true;
        SetFocus(control);
        ShowBubbleTip(
            m_tip, control, "The selected folder is read-only or does not exist, please select another folder");
        return false;
    }

    bool OnOK() override
    {
        const std::string folder = GetItemText(kFolder);
        // Tested before anything is stored, so a refused folder leaves all settings as they were.
        if (!CanBeUsed(folder, kFolder))
            return false;
        if (folder != LGetTempFolder()) { // the disk with the chosen one may only be unplugged
            // Leftovers are deleted before TempFolder changes, while the setting still leads to
            // the old folder.
            LPersonAtWindow person(*this);
            LDeleteAbandonedWork(person); // nobody looks there again
            LSettings::SetString("Settings", "TempFolder", folder);
        }
        LSettings::SetString("CDRecorder", "CDLoadEject", GetItemCheck(kNoEject) ? "0" : "1");
        // One setting holds both the check box and the level, with 0 for off. Unticking the box at
        // 90% therefore stores 0, and the 90 is not remembered: the window shows 100% next time.
        LSettings::SetInt("Settings", "NormalizeLevel", GetItemCheck(kNormalize) ? PullDownGetSelectedInt(kLevel) : 0);
        LSettings::SetString("Settings", "LoopedDVD", GetItemCheck(kLooped) ? "1" : "0");
        LSettings::SetString("Settings", "FileModifiedDate", GetItemCheck(kModifiedDate) ? "1" : "0");
        // Without the check box there is no answer to read, so the consent stays as it is.
        if (LCanAskForConsent())
            LSetConsent(GetItemCheck(kNews));
        return true;
    }

    BubbleTip m_tip;
};

} // namespace

bool RunOptionsDialog(platform::View* parent)
{
    // The dialog lives until DoModal returns, so the lambda may hold it by reference.
    OptionsDialog dialog;
    return dialog.DoModal(
        parent, {.title = "Orvelle Settings",
                    .width = 720,
                    .height = OptionsHeight(),
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); },
                    .soft_column = 580}); // the folder, and what is free behind the texts
}
