#pragma once

#include <cstdint>
#include <string>
#include <vector>

// How much of a file's end isn't there though its beginning tells of it, measured by what is there: 1 is half of the
// file. For formats of which FFmpeg takes whatever is there for the whole. Where no such file ends in zeros, they stand
// for what a download has never brought.
double LFindMissingEnd(const std::string& path, bool never_ends_in_zeros = false);

// Whether a film says of itself that it is longer than the file is. How much is missing isn't known then.
bool LIsFilmCut(const std::string& path);
// These state how long their longest stream is, which may be that of the subtitles.
bool LIsWholeMatroska(const std::string& path);

// Whether an Ogg file, a camcorder's film or an MPEG-4 file in fragments ends in the middle of one of its pieces.
// Nothing in it tells how long it was.
bool LEndsInPacket(const std::string& path);

// Whether a download has left zeros between this place of a file and its last bytes. What is shorter than a block may
// be overlooked.
bool LHasHole(const std::string& path, int64_t start, int64_t block);
bool LHasZeros(const std::string& path, int64_t start, int64_t end, int64_t block); // the same between two places

// Whether a file holds only zeros at one of these places. Each look may cost a turn of the disk: of many places only a
// hundred are looked at, and those of which the disk knows that nothing was ever written there.
bool LIsEmptyAtAny(const std::string& path, const std::vector<int64_t>& places);
