#pragma once

// For this folder only.

#include "platform/graphics/picture.h"

#include <QIcon>

namespace platform {

// Sharp at every size, and grey while its control is disabled.
QIcon iconOf(const Picture& picture);

} // namespace platform
