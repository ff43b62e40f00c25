#pragma once

namespace platform {
class View;
}

// The settings of the whole program. True on OK: they are stored then.
bool RunOptionsDialog(platform::View* parent);
