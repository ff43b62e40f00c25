/*
 * Asks for the drive, speed, copies, verifying and erasing of a burn, and passes the choice on
 * only after OK. RunBurnSettingsDialog() gives the dialog a copy of the settings; CreateControls()
 * fills the window from it, and OnOK() writes the controls back into it and saves it. The advanced
 * dialog works on the same copy, so what was confirmed there is dropped again when this dialog is
 * cancelled. Speeds are shown as multiples for the class of disc, but stored as the rates that
 * GetSpeed() makes of them.
 */
#include "discrec/burnui/burn_settings_dialog.h"

#include "discrec/burnui/advanced_burn_dialog.h"
#include "discrec/burnui/drive_pull_down.h"
#include "discrec/drives/drive_list.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"

#include <optional>
#include <span>

namespace {

enum : int32_t {
    kDriveLabel = 101,
    kDrive,
    kSpeedLabel,
    kSpeed,
    kCopiesLabel,
    kVerify,
    kErase,
    kAdvanced,
    kCopies = 120, // and its field, 121
};

constexpr int kWidth = 440, kHeight = 214;

// Unknown for an image while no disc is in the drive.
std::optional<DiscClass> ClassOf(const LBurnSettingsQuestion& question)
{
    // An image does not tell what disc it will go to, so the disc in the drive decides; any other
    // type implies its class.
    return question.disk_type == kDiscImage ? GetMediaClass(question.disc_in_drive)
                                            : GetDiskTypeClass(question.disk_type);
}

class BurnSettingsDialog : public LDialog {
public:
    BurnSettingsDialog(LDiskBurnSettings& settings, const LBurnSettingsQuestion& question)
        : m_settings(settings), m_question(question), m_class(ClassOf(question))
    {
    }

    bool Ask(platform::View* parent)
    {
        // The verb "Burn" and an audio CD give "Burn Audio CD".
        return DoModal(parent, {.title = LFormat("%s %s", m_question.verb, GetDiskTypeName(m_question.disk_type)),
                                   .width = kWidth,
                                   .height = kHeight,
                                   .createControls = [this](LWindow&, int32_t, int32_t, bool) { CreateControls(); }});
    }

protected:
    void OnUpdate() override
    {
        // An image file needs none of these four, so they are disabled, but OnOK() still stores
        // the values they show.
        const bool to_disc = m_drives.Selected() != kImageFileDrive;
        for (int32_t id : {kSpeed, kCopies, kVerify, kErase})
            LSetViewEnabled(GetItem(id), to_disc);
        // Tells only whether there is something to choose. A drive that was unplugged after the
        // list was filled is noticed by CheckIsThere() on OK.
        LSetViewEnabled(GetItem(kCommandOK), !m_drives.IsEmpty());
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        if (command == kAdvanced) {
            if (!m_drives.CheckIsThere())
                return;
            m_settings.ChooseDrive(m_drives.Selected()); // from which it may read boot sectors
            // The result can be ignored: that dialog changes m_settings only on its own OK, and
            // saving waits for OnOK() here.
            RunAdvancedBurnDialog(ContentView(), m_settings, m_question);
        } else {
            LDialog::OnCommand(command, extra);
        }
    }

    bool OnOK() override
    {
        // Comes before the first change, so the dialog stays open with its settings untouched when
        // the drive is gone.
        if (!m_drives.CheckIsThere())
            return false;
        const int32_t speed = PullDownGetSelection(kSpeed);
        // Item 0 is "Maximum" and is stored as 0; item n stands for speeds[n - 1], so item 3 is
        // speeds[2]. Items above 0 exist only if FillSpeeds() had a class, which is why m_class
        // may be dereferenced here.
        m_settings.Speed = speed < 1 ? 0 : GetSpeed(*m_class, GetDiscClassFacts(*m_class).speeds[speed - 1]);
        m_settings.ChooseDrive(m_drives.Selected());
        m_settings.Copies = UpDownGetValue(kCopies);
        m_settings.Verify = GetItemCheck(kVerify);
        m_settings.EraseCDRW = GetItemCheck(kErase);
        // Declared outside the if, so that it still exists while Save() runs.
        std::optional<LDriveForOneJob> for_one_job; // a script may burn a disc while the image is written
        if (m_settings.CDDrive == kImageFileDrive)
            for_one_job.emplace();
        m_settings.Save();
        return true;
    }

private:
    void CreateControls()
    {
        constexpr double kLeft = 18, kColumn = 130, kLine = 21;
        const bool can_be_image = m_question.disk_type != kAudioCd;
        CreateStaticTextAt(kDriveLabel, "Burn to:", {}, kLeft, 16, 104, kLine);
        m_drives.CreateAt(*this, kDrive, kColumn, 14, kWidth - kColumn - kLeft, can_be_image,
            FindDriveToWrite(m_settings.CDDrive)); // a disc may just have been read in another one
        CreateStaticTextAt(kSpeedLabel, "Speed:", {}, kLeft, 46, 104, kLine);
        CreatePullDownAt(kSpeed, kColumn, 44, 120, kLine);
        CreateStaticTextAt(kCopiesLabel, "Copies:", {}, kLeft, 76, 104, kLine);
        CreateUpDownAt(kCopies, {}, kColumn, 74, 70);
        CreateCheckBoxAt(
            kVerify, "Compare the disc with the files after burning", kLeft, 106, kWidth - 2 * kLeft, kLine);
        CreateCheckBoxAt(kErase, "Erase a rewritable disc that is not empty", kLeft, 132, kWidth - 2 * kLeft, kLine);
        CreateSeparatorAt(kButtonRowSeparator, kLeft, 161, kWidth - 2 * kLeft);
        CreatePushButtonAt(kAdvanced, "Advanced...", kLeft, kHeight - 37, 100, kLine);
        // Counted from the right edge: the button ends at 440 - 118 + 100 = 422, which leaves a
        // margin of 18 as on the left. Cancel ends at 308, 14 before this one begins.
        CreateOkButtonAt(kWidth - 118, kHeight - 37, 100, "Burn");
        CreateCancelButtonAt(kWidth - 232, kHeight - 37, 100);

        SetItemCheck(kVerify, m_settings.Verify);
        SetItemCheck(kErase, m_settings.EraseCDRW);
        UpDownSetRange(kCopies, 1, LOneDiscChoices::kMostCopies, 1);
        UpDownSetValue(kCopies, m_settings.Copies);
        FillSpeeds();
    }

    // Adds the items in the order that OnOK() counts on. The remembered speed is selected if it is
    // among those listed; otherwise "Maximum" stays selected. Without a class, "Maximum" is the
    // only item.
    void FillSpeeds()
    {
        int32_t selected = PullDownAddItem(kSpeed, "Maximum");
        for (int multiple : m_class ? GetDiscClassFacts(*m_class).speeds : std::span<const int>()) {
            const int32_t item = PullDownAddItem(kSpeed, LFormat("%dx", multiple));
            if (m_settings.SpeedFor(m_class) == GetSpeed(*m_class, multiple))
                selected = item;
        }
        PullDownSelect(kSpeed, selected);
    }

    LDiskBurnSettings& m_settings;
    const LBurnSettingsQuestion& m_question;
    // Worked out once from the question, so choosing another drive does not change the list of
    // speeds.
    const std::optional<DiscClass> m_class;
    LDrivePullDown m_drives;
};

} // namespace

bool RunBurnSettingsDialog(platform::View* parent, LDiskBurnSettings& settings, const LBurnSettingsQuestion& question)
{
    LDiskBurnSettings changed = settings; // a cancel leaves them as they were
    if (!BurnSettingsDialog(changed, question).Ask(parent))
        return false;
    // OnOK() has already saved these values; this brings the caller's object in line with them.
    settings = changed;
    return true;
}
