/*
 * Asks which of the connected drives to use and saves the answer in the burn settings. While there
 * is no drive, a notice replaces the message, OK is disabled, and a timer fills the list again
 * every second until a drive turns up.
 */
#include "discrec/burnui/select_burner_dialog.h"

#include "discrec/burnui/drive_pull_down.h"
#include "discrec/drives/disk_burn_settings.h"
#include "platform/base/loop.h"
#include "windows/dialogs/dialog.h"

namespace {

constexpr int32_t kMessage = 101, kDrive = 102;
constexpr int kWidth = 400, kHeight = 126;

class DriveQuestion : public LDialog {
public:
    explicit DriveQuestion(LDiskBurnSettings& settings) : m_settings(settings) {}

    bool Ask(platform::View* parent, const char* title, const char* message)
    {
        auto create = [this, message](LWindow&, int32_t, int32_t, bool) {
            constexpr double kLeft = 18;
            CreateStaticTextAt(kMessage, message, {}, kLeft, 14, kWidth - 2 * kLeft, 21);
            m_drives.CreateAt(*this, kDrive, kLeft, 40, kWidth - 2 * kLeft, false, m_settings.CDDrive);
            if (m_drives.IsEmpty())
                WaitForDrive(message);
            CreateSeparator(kButtonRowSeparator);
            CreateOkButtonAt(0, 0, 100);
            CreateCancelButtonAt(0, 0, 100);
        };
        return DoModal(parent, {.title = title, .width = kWidth, .height = kHeight, .createControls = create});
    }

protected:
    void OnUpdate() override { LSetViewEnabled(GetItem(kCommandOK), !m_drives.IsEmpty()); }

    bool OnOK() override
    {
        if (!m_drives.CheckIsThere())
            return false;
        // Loads the stored settings first, so that only the drive changes in them. Values that the
        // caller has changed in this object without saving are overwritten.
        m_settings.Load();
        m_settings.ChooseDrive(m_drives.Selected());
        m_settings.Save();
        return true;
    }

private:
    void WaitForDrive(const char* message)
    {
        StaticTextSetText(kMessage, "No drive was found. Please check its connections.");
        // The timer fires once, so each look that finds nothing sets the next one. The callback
        // uses this dialog and keeps only the pointer to message, so that text must stay valid
        // while the dialog is open.
        m_look_again = platform::timer(1000, [this, message] {
            m_drives.Fill(false, m_settings.CDDrive);
            if (m_drives.IsEmpty())
                return WaitForDrive(message);
            StaticTextSetText(kMessage, message);
            // The list was filled without any action by the person, so OK has to be enabled from
            // here.
            OnUpdate();
        });
    }

    LDiskBurnSettings& m_settings;
    LDrivePullDown m_drives;
    platform::Token m_look_again;
};

} // namespace

bool SelectBurnerDialog::DoModal(
    platform::View* parent, LDiskBurnSettings& settings, const char* title, const char* message)
{
    return DriveQuestion(settings).Ask(
        parent, title ? title : "Select Burner", message ? message : "Please choose the drive to use:");
}
