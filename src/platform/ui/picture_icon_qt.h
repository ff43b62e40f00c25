#pragma once

// For this folder only.

#include "platform/graphics/picture.h"

#include <QIcon>

namespace platform {

// Sharp at every size, and grey while its control is disabled. In a row that is selected the other picture is shown, if
// there is one.
QIcon iconOf(const Picture& picture, const Picture& selected = {});

} // namespace platform
