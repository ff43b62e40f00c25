#include "discrec/burnui/drive_pull_down.h"

#include "discrec/drives/drive_list.h"
#include "windows/window.h"

#include <algorithm>

void LDrivePullDown::CreateAt(
    LWindow& window, int32_t id, double x, double y, double width, bool with_image_file, int selected)
{
    constexpr double kHeight = 21;
    m_window = &window;
    m_id = id;
    m_drives.clear();
    window.CreatePullDownAt(id, x, y, width, kHeight);
    for (const LDriveInfo& drive : ScanDrives()) {
        window.PullDownAddItem(id, drive.Name());
        m_drives.push_back(drive.index);
    }
    if (with_image_file) {
        window.PullDownAddItem(id, "Image File");
        m_drives.push_back(kImageFileDrive);
    }
    auto found = std::find(m_drives.begin(), m_drives.end(), selected);
    window.PullDownSelect(id, found == m_drives.end() ? 0 : int32_t(found - m_drives.begin()));
}

int LDrivePullDown::Selected() const
{
    int32_t item = m_window->PullDownGetSelection(m_id);
    return item >= 0 && size_t(item) < m_drives.size() ? m_drives[item] : -1;
}
