#pragma once

#include "discrec/writejobs/burn_order.h"
#include "discrec/writejobs/disc_track_info.h"

#include <functional>
#include <string>

inline constexpr ReadyWork kReadDisc = {.caption = "Discard Copy",
    .give_up = "Do you want to discard what was read from the disc? For another copy it has to be read again.",
    .is_kept = "The disc need not be read again."};
inline constexpr ReadyWork kReadMusic = {kReadDisc.caption, kReadDisc.give_up, kReadDisc.is_kept, false};

// Copies the music CD in info.drive, by way of a file in a folder that must have room for it. The copy is cut where the
// source is, and has its texts.
BurnErrorCode CopyMusicDisc(LPerson& person, BurnOrder& order, const DiscTrackInfo& info,
    std::optional<RecorderLock>& source,
    const std::function<bool(const std::string& folder, uint64_t bytes)>& has_room);
