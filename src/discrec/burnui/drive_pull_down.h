#pragma once

#include "discrec/drives/drive_list.h"

#include <cstdint>
#include <vector>

class LWindow;

// A pull-down list of the computer's drives, and of the image file where that can be chosen, too.
class LDrivePullDown {
public:
    // Points of the window's client area.
    void CreateAt(LWindow& window, int32_t id, double x, double y, double width, bool with_image_file, int selected);

    // Anew: drives are plugged in.
    void Fill(bool with_image_file, int selected);

    // The drive's index by now, kImageFileDrive, or -1 when there is nothing to choose or the drive is gone.
    int Selected() const;
    bool IsEmpty() const { return m_drives.empty(); }
    bool CheckIsThere() const; // tells the person when the drive is gone

private:
    LWindow* m_window = nullptr;
    int32_t m_id = 0;
    struct Item {
        int index = kImageFileDrive;
        LDriveIdentity drive = {}; // it may get another index while the person chooses
    };
    std::vector<Item> m_drives;
};
