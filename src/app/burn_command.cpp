// The Burn command: the person chooses where and how, and sees the result.

#include "app/burn_result_dialog.h"
#include "app/long_names_dialog.h"
#include "app/main_dialog.h"
#include "compilation/capacity.h"
#include "discrec/burnui/burn_settings_dialog.h"
#include "discrec/driver/drive_list.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"

// The drive is in use from now on.
BurnOrder MainDialog::BeginBurning()
{
    BeginDriveJob();
    return {.settings = m_burn_settings,
        .image_path = m_image_target,
        .copies = m_person->IsThere() ? m_burn_settings.Copies : m_copies_for_script,
        .disc = m_disc};
}

void MainDialog::EndBurning(const BurnOrder& order)
{
    const int drive_before = m_burn_settings.CDDrive;
    m_burn_settings = order.settings;
    if (drive_before != kImageFileDrive && m_burn_settings.CDDrive == kImageFileDrive) {
        m_burn_settings.CDDrive = drive_before; // the image file was meant for this time
        m_burn_settings.Save();
    }
    m_image_target.clear();
    OnDriveChanged();
    StartCapacityThread();
}

bool MainDialog::ChooseBurnSettings(BurnOrder& order, const LBurnSettingsQuestion& question)
{
    if (!order.image_path.empty())
        order.settings.CDDrive = kImageFileDrive; // which the command line names
    if (!RunBurnSettingsDialog(ContentView(), order.settings, question))
        return false;
    if (order.settings.CDDrive != kImageFileDrive)
        order.image_path.clear();
    order.copies = order.settings.Copies;
    return true;
}

bool MainDialog::ChooseImageOfCompilation(std::string& path)
{
    const uint64_t size = SizeOnDisc(m_compilation.Content());
    if (!ChooseImageTarget(path, m_compilation->files.Label() + ".iso", size))
        return false;
    const DiscClassFacts& disc = GetDiscClassFacts(GetDiskTypeClass(m_compilation->disk_type));
    if (size / (1 << 20) + 1 <= uint64_t(disc.likely_megabytes) ||
        LAskThreeButtons(ContentView(),
            LFormat("The image file you are creating exceeds the likely maximum size of the %s disc you are creating "
                    "(%dMB). This image may not be burnable to an actual disc. Do you wish to proceed?",
                disc.name, disc.likely_megabytes),
            "Orvelle Disc Burning", "Proceed", "No", "Cancel") == 1)
        return true;
    RecordBurnFailure(
        m_compilation->disk_type, "The image to create is too large, it may not be burnable to actual disc");
    return false;
}

BurnErrorCode MainDialog::Burn()
{
    StopPlayback();
    BurnOrder order = BeginBurning();
    order.choose = [this](BurnOrder& chosen) {
        return ChooseBurnSettings(chosen, {.disk_type = m_compilation->disk_type}) &&
               (chosen.settings.CDDrive != kImageFileDrive || ChooseImageOfCompilation(chosen.image_path));
    };
    order.show_long_names = [this](const std::string& names) { RunLongNamesDialog(ContentView(), names); };
    const BurnErrorCode result = ::Burn(*m_person, m_compilation, order);
    EndBurning(order);
    if (m_person->IsThere())
        ShowBurnResult(ContentView(),
            order.image_path.empty() ? "Burn has completed successfully. The disc is now ready for use."
                                     : "Orvelle Disc Burning has successfully created the ISO image file.",
            result, m_compilation->disk_type);
    return result;
}
