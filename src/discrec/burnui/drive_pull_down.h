#pragma once

#include <cstdint>
#include <vector>

class LWindow;

// A pull-down list of the computer's drives, and of the image file where that can be chosen, too.
class LDrivePullDown {
public:
    // Points of the window's client area.
    void CreateAt(LWindow& window, int32_t id, double x, double y, double width, bool with_image_file, int selected);

    int Selected() const; // the drive's index, kImageFileDrive, or -1 when there is nothing to choose
    bool IsEmpty() const { return m_drives.empty(); }

private:
    LWindow* m_window = nullptr;
    int32_t m_id = 0;
    std::vector<int> m_drives; // the index behind each item
};
