#pragma once

// For platform/graphics and platform/ui only.

#include "platform/graphics/cursor.h"

#include <QCursor>

namespace platform {

// With its picture in the size that the screen under the pointer needs.
QCursor toQt(const Cursor& cursor);

} // namespace platform
