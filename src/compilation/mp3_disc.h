#pragma once

#include "compilation/compilation.h"
#include "discrec/drives/burn_error_code.h"
#include "foundation/person.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

// MP3 discs hold a file for each song, which is made of the song where it isn't right as it is.

// In percent of full scale, as the person has chosen; 0: songs stay as they are.
int GetNormalizeLevel();
void SetNormalizeLevelOfLine(std::optional<int> percent); // instead of it, while a command line is carried out
constexpr int KnownNormalizeLevel(int percent)            // the nearest one that can be chosen
{
    return percent == 0 ? 0 : std::clamp(percent, 80, 100);
}

// Whether nothing has to be encoded for an MP3 disc of these songs.
bool HasAllMp3Files(const std::vector<LAudioCDTrack>& tracks);

// For an audio CD that becomes an MP3 disc. Songs that can't be converted leave the list, and the person hears of them.
// Cancelled: all is as it was.
LTaskResult ConvertTracksToMp3(LPerson& person, Compilation& compilation);

// Before the burn: the level and the settings may be others than when the songs were added.
BurnErrorCode BringMp3FilesToLevel(LPerson& person, Compilation& compilation);

// The tracks as files. Players go by the names, so these keep the order of the list. False when the person has had
// enough of waiting for a file that doesn't answer.
bool CollectMp3Files(LPerson& person, const std::vector<LAudioCDTrack>& tracks, LFileSystemNode& folder);

// Both, before the first copy. The folder is empty until then.
BurnErrorCode MakeMp3Files(LPerson& person, Compilation& compilation, LFileSystemNode& folder);

std::string DescribeFailedConversion(const LAudioCDTrack& track, const BurnErrorCode& error);
