#pragma once

#include "discrec/writejobs/disc_track_info.h"

namespace platform {
class View;
}

// Edits the texts of an audio CD: album title and artist; title, artist and genre of each track. True on OK.
bool RunCdTextDialog(platform::View* parent, CdText& text);
