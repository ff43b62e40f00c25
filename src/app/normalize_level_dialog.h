#pragma once

namespace platform {
class View;
}

// Edits the level, in percent of the loudest possible, that songs are brought to. True on OK: it is stored then.
bool RunNormalizeLevelDialog(platform::View* parent);
