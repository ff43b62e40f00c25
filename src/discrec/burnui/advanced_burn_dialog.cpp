/*
 * Shows the check boxes that suit the type of disc, with a last line for the pause of an audio CD
 * or the boot file of a disc that can boot, and puts the choices into the caller's settings. The
 * constructor turns the question into three flags. Ask() sizes the window by them,
 * CreateControls() lays out the rows and OnOK() reads them back, so all of these must agree on
 * what is shown. Nothing is changed before OK has passed its check, and nothing is saved here.
 */
#include "discrec/burnui/advanced_burn_dialog.h"

#include "discrec/drives/drive_list.h"
#include "discrec/writejobs/save_image_job.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"
#include "windows/file_panels.h"

#include <algorithm>

namespace {

enum : int32_t {
    // The table's first line gets 101 and its eighth, the boot switch, 108. The next ids begin at
    // 130, so the table has room for 29 lines before they meet.
    kFirstSwitch = 101, // one for each line of the table below
    kPauseLabel = 130,
    kBootFile,
    kBrowse,
    kFromDisc,
    kPause = 140, // and its field, 141
};

// The check boxes. Only an audio CD knows sessions, pauses and texts.
struct Switch {
    // A pointer to a member, so that one loop can fill all the boxes and another can read them
    // back without code for each setting.
    bool LDiskBurnSettings::*field;
    const char* text;
    enum class For { All, Audio, Data, Boot } discs;
};

// A line's id is kFirstSwitch plus its position here, with hidden lines counted. The boot line has
// to stay last: the boot file's field goes into the row after the last switch shown, and belongs
// right below this box.
constexpr Switch kSwitches[] = {
    {&LDiskBurnSettings::CDLoadEject, "Load the disc before burning and eject it afterwards", Switch::For::All},
    {&LDiskBurnSettings::UnderrunProtection, "Let the drive wait when data comes too slowly", Switch::For::All},
    {&LDiskBurnSettings::Finalize, "Close the disc, so that other drives can read it", Switch::For::Data},
    {&LDiskBurnSettings::FullErase, "Erase every part of a rewritable disc (takes long)", Switch::For::All},
    {&LDiskBurnSettings::Overburn, "Try to write more than the disc promises to hold", Switch::For::All},
    {&LDiskBurnSettings::SAO, "Write all tracks in one session", Switch::For::Audio},
    {&LDiskBurnSettings::CDText, "Write titles and artists on the disc (CD-Text)", Switch::For::Audio},
    {&LDiskBurnSettings::Bootable, "Make the disc bootable with these boot sectors:", Switch::For::Boot},
};

constexpr int kWidth = 480;
constexpr double kLeft = 18, kLine = 21, kRow = 26;

class AdvancedBurnDialog : public LDialog {
public:
    // An audio CD never gets the boot line. Other types get it if their format has ISO 9660, and
    // an image is ruled out before its format is even asked for.
    AdvancedBurnDialog(LDiskBurnSettings& settings, const LBurnSettingsQuestion& question)
        : m_settings(settings)
        , m_is_audio(question.disk_type == kAudioCd)
        , m_can_stay_open(CanStayOpen(question.disk_type))
        , m_can_boot(question.disk_type != kDiscImage && GetDiscFormat(question.disk_type).iso9660 && !m_is_audio)
    {
    }

    bool Ask(platform::View* parent)
    {
        // Has to count the same rows that CreateControls() will place. Six switches and the pause,
        // for example, give 26 * 7 + 80 = 262 for the height.
        const auto switches =
            std::ranges::count_if(kSwitches, [this](const Switch& line) { return Shows(line.discs); });
        const bool has_last_line = m_is_audio || m_can_boot; // the pause, or the boot file
        return DoModal(parent, {.title = "Advanced Burn Settings",
                                   .width = kWidth,
                                   .height = int32_t(kRow) * int32_t(switches + has_last_line) + 80,
                                   .createControls = [this](LWindow&, int32_t, int32_t, bool) { CreateControls(); }});
    }

protected:
    void OnUpdate() override
    {
        // These three follow the boot box, whose id CreateControls() has noted in m_boot_switch.
        for (int32_t id : {kBootFile, kBrowse, kFromDisc})
            LSetViewEnabled(GetItem(id), GetItemCheck(m_boot_switch));
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        if (command == kBrowse)
            BrowseForBootFile();
        else if (command == kFromDisc)
            TakeBootFileFromDisc();
        else
            LDialog::OnCommand(command, extra);
    }

    bool OnOK() override
    {
        const std::string boot_file = GetItemText(kBootFile);
        // Checked before the first setting is written, so a refusal leaves m_settings as it was
        // and the dialog open. While the box is not ticked, any path passes, even an empty one,
        // and is still stored below.
        if (m_can_boot && GetItemCheck(m_boot_switch) && !LFileExists(boot_file)) {
            ShowErrorBox(boot_file.empty() ? "Please choose the file with the boot sectors."
                                           : LFormat("There is no file \"%s\".", boot_file),
                "Boot Sectors");
            return false;
        }
        for (int32_t id = kFirstSwitch; const Switch& line : kSwitches) {
            // A switch that was not shown has no control, and its setting keeps the value it had.
            if (GetItem(id))
                m_settings.*line.field = GetItemCheck(id);
            // Counts hidden lines too, to stay in step with the ids given in CreateControls().
            ++id;
        }
        if (m_is_audio)
            m_settings.AudioPause = UpDownGetValue(kPause);
        if (m_can_boot)
            m_settings.BootFile = boot_file;
        return true;
    }

private:
    // Used both for counting the rows and for placing them, which keeps the window's height and
    // its contents in agreement.
    bool Shows(Switch::For discs) const
    {
        switch (discs) {
        case Switch::For::All:
            return true;
        case Switch::For::Audio:
            return m_is_audio;
        case Switch::For::Data:
            return m_can_stay_open;
        case Switch::For::Boot:
            return m_can_boot;
        }
        return false;
    }

    void CreateControls()
    {
        // Rows are 26 apart, and hidden lines take no room. After six shown switches y is 14 + 6 *
        // 26 = 170, and the pause or the boot file goes there.
        double y = 14;
        for (int32_t id = kFirstSwitch; const Switch& line : kSwitches) {
            if (Shows(line.discs)) {
                CreateCheckBoxAt(id, line.text, kLeft, y, kWidth - 2 * kLeft, kLine);
                SetItemCheck(id, m_settings.*line.field);
                // Noted here because the id depends on the line's place in the table.
                if (line.discs == Switch::For::Boot)
                    m_boot_switch = id;
                y += kRow;
            }
            ++id;
        }
        if (m_is_audio) {
            CreateStaticTextAt(kPauseLabel, "Seconds between two tracks:", {}, kLeft, y + 2, 220, kLine);
            CreateUpDownAt(kPause, {}, 246, y, 70);
            UpDownSetRange(kPause, 0, LDiskBurnSettings::kLongestPause, 1);
            UpDownSetValue(kPause, m_settings.AudioPause);
        }
        if (m_can_boot) {
            // The field is indented below its box, and the row ends where the boxes end: 358 + 104
            // = 462, which is kWidth - kLeft.
            CreateTextInputAt(kBootFile, {}, 38, y, 276);
            CreatePushButtonAt(kBrowse, "...", 320, y, 32, kLine);
            CreatePushButtonAt(kFromDisc, "From Disc...", 358, y, 104, kLine);
            SetItemText(kBootFile, m_settings.BootFile);
            SetItemToolTip(kBootFile, "File of boot sectors", {});
            SetItemToolTip(kBrowse, "Choose the file of boot sectors", {});
        }
        CreateSeparator(kButtonRowSeparator);
        CreateOkButtonAt(0, 0, 100);
        CreateCancelButtonAt(0, 0, 100);
    }

    void BrowseForBootFile()
    {
        // The panel starts in the folder of the path now in the field; a cancel leaves the field
        // unchanged.
        std::string path, folder = LGetFolderFromPath(GetItemText(kBootFile));
        if (LBrowseForFile(ContentView(), path, "Boot Sector File", folder, "Boot Sectors (*.bin,*.img)"))
            SetItemText(kBootFile, path);
    }

    void TakeBootFileFromDisc()
    {
        // An image file as the target is no drive to read from, so the first drive is taken then.
        DiscToFileJob job{.drive = m_settings.CDDrive == kImageFileDrive ? GetFirstDrive() : m_settings.CDDrive,
            .path = LMakeUniquePath(LGetAppDataSubfolder("Boot Sectors"), "boot", ".bin")};
        LProgressDialog window("Create Boot Sector File");
        // The task writes its outcome into job by reference, so job must outlive Run(), and its
        // result is read only afterwards.
        const LTaskResult result =
            window.Run(ContentView(), [&job](LTaskProgress& progress) { return ExtractBootSectors(progress, job); });
        // Any other result, such as a cancel, leaves the field alone and shows no message. In the
        // error text, an empty second part would leave two line breaks at the end, hence the
        // trimming.
        if (result == LTaskResult::Done)
            SetItemText(kBootFile, job.path);
        else if (result == LTaskResult::Failed)
            ShowErrorBox(
                TrimSpaces(LFormat("%s\n\n%s", BurnErrorCode::GetCodeMessage(job.result.code), job.result.message)),
                "Boot Sectors");
    }

    LDiskBurnSettings& m_settings;
    // Must stay declared before m_can_boot: members are initialized in the order of declaration,
    // and m_can_boot is worked out from this one.
    bool m_is_audio;
    bool m_can_stay_open;
    bool m_can_boot;
    // Stays 0 where no boot line is shown.
    int32_t m_boot_switch = 0;
};

} // namespace

bool RunAdvancedBurnDialog(platform::View* parent, LDiskBurnSettings& settings, const LBurnSettingsQuestion& question)
{
    return AdvancedBurnDialog(settings, question).Ask(parent);
}
