#include "windows/painting/cursors.h"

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
        const platform::Point middle{std::max(0.0, size.width / 2 - 1), std::max(0.0, size.height / 2 - 1)};
        hot_spot = platform::programCursorHotSpot(number).value_or(middle);
    }
    platform::Cursor::show();
    platform::Cursor(picture, hot_spot).set();
}

void LSetDefaultCursor(platform::View* view)
{
    if (view)
        view->setCursor(platform::Cursor::current());
}
