/*
 * Sets the mouse pointer to the arrow or to one of the program's numbered pictures, and reads the
 * point that clicks from a cursor file. Both ways of setting a pointer call show() first, which
 * brings back a hidden one.
 */
#include "windows/painting/cursors.h"

#include "foundation/files/file.h"
#include "foundation/files/file_locks.h"
#include "platform/graphics/cursor.h"
#include "platform/graphics/program_pictures.h"
#include "platform/ui/view.h"

#include <algorithm>

static constexpr int32_t kWaitCursor = 342;

void LSetArrowCursor()
{
    platform::Cursor::show();
    platform::Cursor().set();
}

void LSetWaitCursor()
{
    LSetCursorFromResource(kWaitCursor);
}

void LSetCursorFromResource(int32_t number, int32_t hot_x, int32_t hot_y)
{
    const platform::Picture picture = platform::programPicture(number);
    if (picture.isEmpty())
        return;
    platform::Point hot_spot{double(hot_x), double(hot_y)};
    if (hot_x < 0 || hot_y < 0) {
        const platform::Size size = picture.size();
        // One negative coordinate is enough to set both aside. A picture of 32 by 32 points
        // without a point of its own gets (15, 15); the lower limit of 0 matters for pictures less
        // than 2 points wide or high.
        const platform::Point middle{std::max(0.0, size.width / 2 - 1), std::max(0.0, size.height / 2 - 1)};
        hot_spot = platform::programCursorHotSpot(number).value_or(middle);
    }
    platform::Cursor::show();
    platform::Cursor(picture, hot_spot).set();
}

std::optional<LPixelPoint> LReadCursorHotSpot(const std::string& path)
{
    LFile file;
    uint8_t header[14]; // of the file, and the beginning of its first picture's entry
    if (!file.Open(path) || !LLockFile(file.Descriptor(), LOCK_SH, 3000) ||
        file.Read(header, sizeof header) != sizeof header)
        return std::nullopt;
    // Two bytes, the lower one first: 0x10 followed by 0x01 gives 272.
    const auto number = [&header](size_t at) { return int32_t(header[at] | header[at + 1] << 8); };
    const int32_t type = number(2), picture_count = number(4);
    // Type 2 is a cursor. In an icon, type 1, the bytes read below mean something else.
    if (type != 2 || picture_count == 0)
        return std::nullopt;
    return LPixelPoint{number(10), number(12)};
}

void LSetDefaultCursor(platform::View* view)
{
    if (view)
        view->setCursor(platform::Cursor::current());
}
