/*
 * Keeps a pull-down list and a vector of drives in step: item n of the one is entry n of the
 * other. CreateAt() has to come first, since it sets the window and the id that Fill() and
 * Selected() use.
 */
#include "discrec/burnui/drive_pull_down.h"

#include "windows/dialogs/message_box.h"
#include "windows/window.h"

#include <algorithm>

void LDrivePullDown::CreateAt(
    LWindow& window, int32_t id, double x, double y, double width, bool with_image_file, int selected)
{
    constexpr double kHeight = 21;
    m_window = &window;
    m_id = id;
    window.CreatePullDownAt(id, x, y, width, kHeight);
    Fill(with_image_file, selected);
}

void LDrivePullDown::Fill(bool with_image_file, int selected)
{
    m_drives.clear();
    m_window->PullDownClear(m_id);
    for (const LDriveInfo& drive : ScanDrives()) {
        m_window->PullDownAddItem(m_id, GetDriveLabel(drive.index));
        m_drives.push_back({drive.index, IdentifyDrive(drive.index)});
    }
    if (with_image_file) {
        m_window->PullDownAddItem(m_id, "Image File");
        // A default Item stands for the image file.
        m_drives.emplace_back();
    }
    auto found = std::ranges::find(m_drives, selected, &Item::index);
    // A drive that is not listed gives way to the first item.
    m_window->PullDownSelect(m_id, found == m_drives.end() ? 0 : int32_t(found - m_drives.begin()));
}

int LDrivePullDown::Selected() const
{
    int32_t item = m_window->PullDownGetSelection(m_id);
    if (item < 0 || size_t(item) >= m_drives.size())
        return -1;
    const auto& [index, drive] = m_drives[item];
    // The index counts only while the same drive is still behind it. If the drive chosen as 1 has
    // become 0 since another was unplugged, its identity leads to 0.
    return index == kImageFileDrive || IdentifyDrive(index) == drive ? index : FindDrive(drive);
}

bool LDrivePullDown::CheckIsThere() const
{
    if (Selected() >= 0)
        return true;
    LMessageBox(m_window->ContentView(), "The drive was not found. Please check its connections.", "Select Burner")
        .Run();
    return false;
}
