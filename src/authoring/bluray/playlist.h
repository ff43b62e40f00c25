#pragma once

#include "foundation/big_endian_table.h"
#include "media/bluray/bluray_clip.h"

// Tells players to play the clips 00001, 00002 ... one after the other, and where their chapters begin.
BigEndianTable MakePlaylist(const std::vector<BlurayClip>& clips);
