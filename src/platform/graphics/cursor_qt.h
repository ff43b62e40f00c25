#pragma once

// For platform/graphics and platform/ui only.

#include "platform/graphics/cursor.h"

#include <QCursor>

namespace platform {

struct Cursor::Shape {
    QCursor cursor;
};

} // namespace platform
